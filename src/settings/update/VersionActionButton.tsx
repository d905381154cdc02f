import { Button, type ButtonProps } from '@/ui/input/Button';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props extends Pick<ButtonProps, 'label' | 'onPress' | 'disabled' | 'testID'> {
  primary?: boolean;
}

export function VersionActionButton({ primary, ...button }: Props) {
  const styles = useStyles();
  return (
    <Button
      pill
      tone={primary ? 'brand' : 'secondary'}
      disabledOpacity={0.55}
      style={[styles.button, !primary && styles.quiet]}
      {...button}
    />
  );
}

const useStyles = themedStyles((colors) => ({
  button: { paddingHorizontal: 14, borderRadius: 8 },
  quiet: { borderWidth: 0, backgroundColor: colors.surfaceHover },
}));
