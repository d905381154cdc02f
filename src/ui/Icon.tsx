import Ionicons from '@expo/vector-icons/Ionicons';
import type { ComponentProps } from 'react';
import type { StyleProp, TextStyle } from 'react-native';
import { useTheme } from './theme/theme';
import { markColor, type Tone } from './theme/tones';

export type IconName = ComponentProps<typeof Ionicons>['name'];

interface Props {
  name: IconName;
  size?: number;
  tone?: Tone;
  style?: StyleProp<TextStyle>;
}

/**
 * Hidden from screen readers, because the text beside the icon or the button around it has the same
 * meaning.
 */
export function Icon({ name, size = 24, tone = 'primary', style }: Props) {
  const color = markColor(useTheme().colors, tone);
  return <Ionicons aria-hidden name={name} size={size} color={color} style={style} />;
}
