import { keyValue } from '@/platform/keyValue';
import type { LastingStore } from './types';

export const lastingStore: LastingStore = keyValue;
