/*
 * Draws one row with an icon, a line of text and a cancel button. Whether a message is being
 * edited is for the caller to know, since the banner only reports the press. Without `onCancel`
 * the button is still drawn, and a press does nothing.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

/** Says that a waiting message is being edited, which is in the composer in place of the draft. */
export function QueuedEditBanner({ onCancel }: { onCancel?(): void }) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View style={styles.banner}>
      <Icon name="create-outline" size={16} tone="brand" />
      <Text step="metadata" tone="secondary" numberOfLines={1} style={styles.bannerText}>
        {t('msg_editing_queued')}
      </Text>
      <AccessibleButton onPress={() => onCancel?.()} style={styles.cancel}>
        <Text step="compactAction" tone="brand">
          {t('cancel')}
        </Text>
      </AccessibleButton>
    </View>
  );
}

/**
 * The text takes all the width left over, which keeps the button at the right end. The banner has
 * no right padding because the button brings its own 14 points, as many as the banner has on the
 * left.
 */
const useStyles = themedStyles((colors) => ({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingLeft: 14,
    borderRadius: 12,
    backgroundColor: colors.brandLight,
  },
  bannerText: { flex: 1 },
  cancel: { minWidth: 44, minHeight: 44, justifyContent: 'center', paddingHorizontal: 14 },
}));
