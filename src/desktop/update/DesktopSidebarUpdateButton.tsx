import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType } from 'react-native';
import { createDesktopUpdate, updatePercent } from '@/desktop/update/desktopUpdate';
import type { DesktopUpdateState } from '@/platform/desktopHost/bridge';
import { alert } from '@/platform/dialogs';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Icon } from '@/ui/Icon';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useIsMounted } from '@/ui/useIsMounted';
import { useModel } from '@/ui/useModel';

const LABELS = {
  available: 'desktop_sidebar_update_download',
  downloading: 'desktop_sidebar_update_downloading',
  downloaded: 'desktop_sidebar_update_ready',
} as const;

const isOffered = (status?: DesktopUpdateState['status']): status is keyof typeof LABELS =>
  !!status && status in LABELS;

interface Props {
  onOpenUpdates(): void;
}

/**
 * Offers a new version of the app. The first click downloads the version, the next one opens the
 * settings, where it can be installed.
 */
export function DesktopSidebarUpdateButton({ onOpenUpdates }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const [{ state, operation }, update] = useModel(() => createDesktopUpdate(), []);
  const isMounted = useIsMounted();
  if (!state || !isOffered(state.status)) return null;

  const percent = updatePercent(state);
  const isDownloading = state.status === 'downloading';
  const isBusy = operation === 'download' || isDownloading;

  async function press() {
    if (state?.status === 'downloaded') return onOpenUpdates();
    const outcome = await update.download().catch(() => null);
    if (!isMounted() || (outcome && outcome.status !== 'error')) return;
    alert(t('desktop_settings_version_updates'), t('desktop_sidebar_update_failed'));
  }

  return (
    <Pressable
      role="button"
      testID="desktop-sidebar-update-button"
      accessibilityLabel={t(LABELS[state.status], { percent })}
      aria-busy={isBusy}
      disabled={isBusy}
      onPress={press}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.button,
        (pressed || hovered) && styles.highlighted,
        isBusy && styles.busy,
      ]}
    >
      {isBusy ? (
        <Spinner size="small" />
      ) : (
        <Icon
          name={state.status === 'downloaded' ? 'checkmark' : 'download-outline'}
          size={desktopControlMetrics.compactIconGlyphSize}
          tone="brand"
        />
      )}
      {isDownloading && (
        <Text step="desktop.metadata" tone="secondary">
          {percent}%
        </Text>
      )}
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  button: {
    minWidth: 44,
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  busy: { opacity: 0.6 },
}));
