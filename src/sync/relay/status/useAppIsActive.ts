import { useSyncExternalStore } from 'react';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';

const isActive = (): boolean => getAppActivity() === 'active';

/** Whether the app is in the foreground. */
export function useAppIsActive(): boolean {
  return useSyncExternalStore(subscribeAppActivity, isActive, isActive);
}
