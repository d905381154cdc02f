import { StyleSheet } from 'react-native';
import { Button, type ButtonProps } from '@/ui/input/Button';

interface Props extends Pick<ButtonProps, 'label' | 'onPress' | 'disabled' | 'testID'> {
  primary?: boolean;
}

export function VersionActionButton({ primary, ...button }: Props) {
  return <Button pill tone={primary ? 'brand' : 'tinted'} style={styles.button} {...button} />;
}

const styles = StyleSheet.create({
  button: { minHeight: 36, paddingHorizontal: 14, borderRadius: 8 },
});
