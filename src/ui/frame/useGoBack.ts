import { type Href, useRouter } from 'expo-router';
import { useCallback } from 'react';
import { useLatest } from '@/ui/useLatest';

/**
 * Returns a function that goes back, or to `fallback` if there is no earlier screen. The function stays the same
 * even if `fallback` changes, so that it can be in the array of `useModel` without causing a new model.
 */
export function useGoBack(fallback: Href = '/(main)'): () => void {
  const router = useRouter();
  const latestFallback = useLatest(fallback);
  return useCallback(() => {
    if (router.canGoBack()) router.back();
    else router.replace(latestFallback());
  }, [router, latestFallback]);
}
