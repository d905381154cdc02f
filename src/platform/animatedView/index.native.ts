import Animated, { type CSSAnimationProperties } from 'react-native-reanimated';

/** A view that takes the style of a `cssAnimation`. */
export const AnimatedView = Animated.View;

export const cssAnimation = (animation: CSSAnimationProperties) => animation;
