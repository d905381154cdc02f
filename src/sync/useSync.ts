import { useEffect } from 'react';
import { startSync } from '@/sync/startSync';

/** Keeps the phone current for as long as the calling component is mounted. */
export function useSync(): void {
  useEffect(startSync, []);
}
