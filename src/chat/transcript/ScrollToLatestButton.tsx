import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/ui/Icon';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  onPress(): void;
  desktop?: boolean;
  testID?: string;
}

/** Floats over the lower edge of a list of messages. */
export function ScrollToLatestButton({ onPress, desktop, testID }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View style={styles.layer}>
      <AccessibleButton
        accessibilityLabel={t('scroll_to_bottom')}
        hitSlop={desktop ? 0 : 4}
        onPress={onPress}
        style={({ pressed }) => [styles.button, desktop && styles.large, pressed && styles.pressed]}
        testID={testID}
      >
        <Icon name="chevron-down" size={20} tone="secondary" />
      </AccessibleButton>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  layer: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 8,
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  button: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 22,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
    backgroundColor: colors.surface,
    boxShadow: '0px 2px 8px rgba(0, 0, 0, 0.12)',
  },
  large: { width: 44, height: 44 },
  pressed: { opacity: 0.75 },
}));
