import { useSyncExternalStore } from 'react';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';

const isActive = (): boolean => getAppActivity() === 'active';

export function useAppIsActive(): boolean {
  return useSyncExternalStore(subscribeAppActivity, isActive, isActive);
}
