import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType } from 'react-native';
import { Icon } from '@/ui/Icon';
import { secondarySurface } from '@/ui/theme/secondarySurface';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  /** What is copied, for screen readers. */
  label: string;
  isCopied: boolean;
  disabled?: boolean;
  onPress(): void;
  testID?: string;
}

/** Round, beside the text that it copies. Its owner has `useDesktopCopy` and says what failed. */
export function DesktopCopyButton({ label, isCopied, ...button }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <Pressable
      {...button}
      role="button"
      accessibilityLabel={isCopied ? t('copied') : label}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.button,
        (hovered || pressed) && styles.lit,
        button.disabled && styles.disabled,
      ]}
    >
      <Icon name={isCopied ? 'checkmark' : 'copy-outline'} size={18} />
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  button: {
    width: 36,
    height: 36,
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    ...secondarySurface(colors),
    outlineColor: colors.brand,
  },
  lit: { backgroundColor: colors.surfaceHover },
  disabled: { opacity: 0.45 },
}));
