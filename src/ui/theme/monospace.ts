import type { TextStyle } from 'react-native';
import { os } from '@/platform/os';

/** For commands, paths and code. iOS has no font named "monospace". */
export const monospace: TextStyle = { fontFamily: os === 'ios' ? 'Menlo' : 'monospace' };
