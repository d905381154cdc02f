import { Platform } from 'react-native';
import type { Os } from '.';

export const os: Os = Platform.OS === 'ios' ? 'ios' : 'android';
export const runtimePlatform: Os | 'web' = os;
