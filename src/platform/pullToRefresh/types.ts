import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export interface PullControlProps {
  refreshing: boolean;
  onRefresh: () => void;
  /** The spinner's colour. `backgroundColor` is the colour of the disc behind the spinner. */
  color: string;
  backgroundColor: string;
  /** Set by React Native's scroll view if it puts the control around itself. */
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}
