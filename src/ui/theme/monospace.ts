import type { TextStyle } from 'react-native';
import { os } from '@/platform/os';

/** For commands, paths and code. iOS knows no face by the general name. */
export const monospace: TextStyle = { fontFamily: os === 'ios' ? 'Menlo' : 'monospace' };
