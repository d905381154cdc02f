import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

interface Props {
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** The last line of a dialog: the ways out of it, the one that acts at the end. */
export function DesktopDialogButtons({ style, children }: Props) {
  return <View style={[styles.buttons, style]}>{children}</View>;
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 8 },
});
