import Animated, { type CSSAnimationProperties } from 'react-native-reanimated';

export const AnimatedView = Animated.View;

export const cssAnimation = (animation: CSSAnimationProperties) => animation;
