import { useTranslation } from 'react-i18next';
import type { PressableStateCallbackType } from 'react-native';
import { Pressable } from '@/platform/pressable';
import { Icon } from '@/ui/Icon';
import { metrics } from '@/ui/theme/metrics';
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

/**
 * A round button beside the text that it copies. The component around it calls `useCopyFeedback`, and says
 * when copying fails.
 */
export function CopyButton({ label, isCopied, ...button }: Props) {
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
      <Icon name={isCopied ? 'checkmark' : 'copy-outline'} size={metrics.row.icon} />
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  button: {
    width: metrics.iconButton,
    height: metrics.iconButton,
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: metrics.iconButton / 2,
    ...secondarySurface(colors),
    outlineColor: colors.brand,
  },
  lit: { backgroundColor: colors.surfaceHover },
  disabled: { opacity: 0.45 },
}));
