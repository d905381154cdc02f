import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { describeFailure } from '@/i18n/describeFailure';
import type { DesktopUpdateState } from '@/platform/desktopHost/bridge';
import { confirm } from '@/platform/dialogs';
import { VersionActionButton } from '@/settings/update/VersionActionButton';
import { VersionRow } from '@/settings/update/VersionRow';
import { useModel } from '@/ui/useModel';
import { createDesktopUpdate, updatePercent } from './desktopUpdate';

const MESSAGES = {
  idle: 'desktop_update_intro',
  checking: 'desktop_update_checking',
  'not-available': 'desktop_update_current',
  available: 'desktop_update_available',
  downloading: 'desktop_update_progress',
  downloaded: 'desktop_update_ready',
  error: 'desktop_update_failed',
} as const satisfies Record<DesktopUpdateState['status'], string>;

const DUE = new Set<DesktopUpdateState['status']>(['available', 'downloading', 'downloaded']);

/** Runs a step of the update. A failure is ignored here, because the row already shows it. */
const attempt = (step: () => Promise<unknown>) => () => void step().catch(() => {});

/**
 * The row of the app's version in the settings. If the host can update the app, the person can look
 * for a new version here, download and install it.
 */
export function DesktopVersionRow() {
  const { t } = useTranslation();
  const [{ state, appVersion, operation, retryOperation }, update] = useModel(
    () => createDesktopUpdate(),
    [],
  );
  const [waitsForExit, setWaitsForExit] = useState(false);
  if (!state) return null;

  const { status, version } = state;
  const isDue = DUE.has(status);
  const isScheduled = waitsForExit && status === 'downloaded';
  const message = isScheduled
    ? t('desktop_update_on_quit_scheduled')
    : t(MESSAGES[status], { percent: updatePercent(state) });
  const reason =
    status === 'available' ? version : status === 'error' && describeFailure(state.message);

  async function restart(): Promise<void> {
    const isConfirmed = await confirm({
      title: t('desktop_update_restart_confirm'),
      message: t('desktop_update_runtime_note'),
      confirmLabel: t('desktop_update_restart'),
      cancelLabel: t('desktop_update_later'),
    });
    if (isConfirmed) await update.restart();
  }

  const button = { disabled: operation !== null || status === 'checking' };
  return (
    <VersionRow
      // Starts open if there is an update, because the person has then come here to install it.
      startsOpen={isDue}
      value={isDue ? t('desktop_update_available') : appVersion ? `v${appVersion}` : undefined}
      isDue={isDue}
      message={reason ? `${message} · ${reason}` : message}
    >
      {!isDue && status !== 'error' && (
        <VersionActionButton
          {...button}
          label={t('desktop_update_check')}
          onPress={attempt(update.check)}
          testID="desktop-update-check"
        />
      )}
      {status === 'available' && (
        <VersionActionButton
          {...button}
          primary
          label={t('desktop_update_download')}
          onPress={attempt(update.download)}
          testID="desktop-update-download"
        />
      )}
      {status === 'downloaded' && (
        <VersionActionButton
          {...button}
          primary
          label={t('desktop_update_restart')}
          onPress={attempt(restart)}
          testID="desktop-update-restart"
        />
      )}
      {status === 'downloaded' && !isScheduled && (
        <VersionActionButton
          {...button}
          label={t('desktop_update_on_quit')}
          onPress={attempt(async () => setWaitsForExit(!!(await update.installOnExit())))}
          testID="desktop-update-on-quit"
        />
      )}
      {status === 'error' && (
        <VersionActionButton
          {...button}
          label={t('desktop_update_retry')}
          onPress={attempt(update[retryOperation])}
          testID="desktop-update-retry"
        />
      )}
    </VersionRow>
  );
}
