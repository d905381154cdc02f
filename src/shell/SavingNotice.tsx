import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { savingRemedy } from '@/platform/siteData';
import { savingTrouble } from '@/storage/database/unsaved';
import { Icon } from '@/ui/Icon';
import { LiveText } from '@/ui/status/LiveText';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { useTrueFor } from '@/ui/useTrueFor';

const SHOWN_AFTER_MS = [1000];

const TEXTS = {
  space: 'device_cannot_save',
  reload: 'device_cannot_save_reload',
  https: 'device_cannot_save_http',
} as const;

/** Shown at the bottom of the frame while this device can't save anything. */
export function SavingNotice() {
  const styles = useStyles();
  const { t } = useTranslation();
  const { bottom } = useSafeAreaInsets();
  const { cannotSave } = useModelState(savingTrouble);
  // The notice appears a little later, because after a single failure the next attempt often succeeds at
  // once.
  if (useTrueFor(cannotSave, SHOWN_AFTER_MS) === 0) return null;
  return (
    <View testID="saving-notice" style={[styles.bar, { paddingBottom: 10 + bottom }]}>
      <Icon name="alert-circle-outline" size={16} tone="warning" />
      <LiveText role="status" step="metadata" tone="secondary" style={styles.text}>
        {t(TEXTS[savingRemedy])}
      </LiveText>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingHorizontal: 16,
    paddingTop: 10,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors.surface,
  },
  text: { flexShrink: 1 },
}));
