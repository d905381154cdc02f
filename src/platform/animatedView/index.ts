import { StyleSheet, View, type ViewStyle } from 'react-native';
import type { CSSAnimationProperties } from 'react-native-reanimated';

/** A view that takes the style of a `cssAnimation`. */
export const AnimatedView = View;

/**
 * A browser runs the animation itself. React Native for the web only has other names for the properties.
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
