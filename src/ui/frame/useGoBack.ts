import { type Href, useRouter } from 'expo-router';
import { useCallback } from 'react';
import { useLatest } from '@/ui/useLatest';

/**
 * Goes back, or to the screen's natural parent when it was the first one opened. The function stays
 * the same, also for a parent with parameters, so it can be among the keys of a model.
 */
export function useGoBack(fallback: Href = '/(main)'): () => void {
  const router = useRouter();
  const latestFallback = useLatest(fallback);
  return useCallback(() => {
    if (router.canGoBack()) router.back();
    else router.replace(latestFallback());
  }, [router, latestFallback]);
}
