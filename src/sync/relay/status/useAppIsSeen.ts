import { useSyncExternalStore } from 'react';
import { isAppSeen, subscribeAppSeen } from '@/platform/appState/seen';

export const useAppIsSeen = (): boolean =>
  useSyncExternalStore(subscribeAppSeen, isAppSeen, isAppSeen);
