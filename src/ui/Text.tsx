import type { Ref } from 'react';
import {
  Text as NativeText,
  type TextProps as NativeTextProps,
  StyleSheet,
  type TextStyle,
} from 'react-native';
import { desktopTypography } from './desktop/desktopTokens';
import { useTheme } from './theme';
import { type Tone, textColor } from './tones';
import { mobileTypography } from './typography';

export type TextStep = keyof typeof mobileTypography | `desktop.${keyof typeof desktopTypography}`;

export interface TextProps extends NativeTextProps {
  ref?: Ref<NativeText>;
  /** Of the phone's type scale, or with "desktop." before it of the desktop's. */
  step?: TextStep;
  tone?: Tone;
  centred?: boolean;
}

export function Text({ step = 'body', tone = 'primary', centred, style, ...text }: TextProps) {
  const color = textColor(useTheme().colors, tone);
  return (
    <NativeText {...text} style={[steps[step], { color }, centred && styles.centred, style]} />
  );
}

const steps = StyleSheet.create({
  ...mobileTypography,
  ...Object.fromEntries(
    Object.entries(desktopTypography).map(([step, style]) => [`desktop.${step}`, style]),
  ),
} as Record<TextStep, TextStyle>);

const styles = StyleSheet.create({ centred: { textAlign: 'center' } });
