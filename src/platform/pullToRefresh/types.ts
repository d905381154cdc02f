import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export interface PullControlProps {
  refreshing: boolean;
  onRefresh: () => void;
  /** The spinner's colour. `backgroundColor` is the colour of the disc behind the spinner. */
  color: string;
  backgroundColor: string;
  /** React Native's scroll view may put the control around itself. It then passes its own style here. */
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}
