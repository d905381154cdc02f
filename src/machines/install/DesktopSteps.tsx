import { useTranslation } from 'react-i18next';
import { type AppDownloadEntry, fetchAppDownloads } from '@/machines/install/appDownloads';
import { createDownloadManifest } from '@/machines/install/downloadManifest';
import { SetupCopy } from '@/machines/setup/SetupCopy';
import { SetupRow } from '@/machines/setup/SetupRow';
import { SetupText } from '@/machines/setup/SetupText';
import { publicAddress } from '@/service/http/serverAddress';
import { Card } from '@/ui/list/Card';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';

const SYSTEMS = [
  ['macos', 'macOS'],
  ['windows', 'Windows'],
] as const;

/** Installing the desktop app, and which installers there are. */
export function DesktopSteps() {
  const { t } = useTranslation();
  const [{ manifest, failed }, { load }] = useModel(
    () => createDownloadManifest(fetchAppDownloads),
    [],
  );

  function describe(entry: AppDownloadEntry | undefined): string {
    if (!manifest) return t(failed ? 'setup_download_failed' : 'loading');
    if (!entry) return t('setup_download_not_published');
    const { version, arch, minimumSystem, status, size, notes } = entry;
    const preview = status === 'preview' && t('setup_preview');
    const facts = [version, arch, minimumSystem, preview, `${Math.round(size / 1024 / 1024)} MB`];
    return facts.filter(Boolean).join(' · ') + (notes ? `\n${notes}` : '');
  }

  return (
    <>
      <SetupText>{t('setup_desktop_instructions')}</SetupText>
      <SetupCopy value={publicAddress('/#downloads')} label={t('setup_copy_computer_address')} />
      <Card>
        {SYSTEMS.map(([platform, name]) => (
          <Text key={platform} selectable step="secondary" tone="secondary">
            <Text step="compactAction" tone="primary">
              {name}
            </Text>
            {` · ${describe(manifest?.[platform])}`}
          </Text>
        ))}
      </Card>
      {failed && <SetupRow title={t('retry')} icon="refresh" onPress={load} />}
      <SetupText>{t('setup_desktop_sign_in')}</SetupText>
      <SetupText>{t('setup_desktop_trouble')}</SetupText>
    </>
  );
}
