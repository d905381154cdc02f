import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { surface } from '@/platform/surface';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { ActionIcon } from '@/ui/picture/ActionIcon';
import { useTheme } from '@/ui/theme/theme';

export interface HeaderBackButtonProps {
  onPress: () => void;
  /**
   * Shown beside the arrow, but hidden from screen readers. `accessibilityLabel` has to include its
   * meaning.
   */
  badge?: ReactNode;
  accessibilityLabel?: string;
  testID?: string;
}

export function HeaderBackButton({
  onPress,
  badge,
  accessibilityLabel,
  testID,
}: HeaderBackButtonProps) {
  const { colors } = useTheme();
  const { t } = useTranslation();
  const label = accessibilityLabel ?? t('back');
  if (surface === 'desktop') {
    return (
      <>
        <DesktopIconButton icon="arrow-back" label={label} onPress={onPress} testID={testID} />
        {badge}
      </>
    );
  }
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      onPress={onPress}
      testID={testID}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <ActionIcon name="back" color={colors.text} />
      {badge ? (
        <View aria-hidden style={styles.badge}>
          {badge}
        </View>
      ) : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.4 },
  badge: {
    position: 'absolute',
    left: 32,
    top: 0,
    bottom: 0,
    width: 44,
    alignItems: 'flex-start',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
});
