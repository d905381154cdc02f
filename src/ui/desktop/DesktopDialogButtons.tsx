import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

interface Props {
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** The row of buttons at the end of a dialog. The button that confirms comes last. */
export function DesktopDialogButtons({ style, children }: Props) {
  return <View style={[styles.buttons, style]}>{children}</View>;
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 8 },
});
