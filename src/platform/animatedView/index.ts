import { StyleSheet, View, type ViewStyle } from 'react-native';
import type { CSSAnimationProperties } from 'react-native-reanimated';

/** A view that takes the style of a `cssAnimation`. */
export const AnimatedView = View;

/**
 * The style of an animation that the browser runs. React Native for the web has another name for the
 * keyframes, and takes the duration as a text.
 */
export const cssAnimation = ({
  animationName,
  animationDuration,
  ...timing
}: CSSAnimationProperties): ViewStyle => {
  const animation = {
    ...timing,
    animationKeyframes: animationName,
    animationDuration: `${animationDuration}ms`,
  };
  return StyleSheet.create({ animation: animation as ViewStyle }).animation;
};
