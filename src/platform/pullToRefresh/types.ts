import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export interface PullControlProps {
  refreshing: boolean;
  onRefresh: () => void;
  /** The spinner's colour, and below it that of the disc that it turns on. */
  color: string;
  backgroundColor: string;
  /** The scroll view adds these two where the control stands around it. */
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}
