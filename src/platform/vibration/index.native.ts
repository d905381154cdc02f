import { Vibration } from 'react-native';

export const vibrate = (pattern: number[]): void => Vibration.vibrate(pattern);
