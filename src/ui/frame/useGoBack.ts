import { type Href, useRouter } from 'expo-router';
import { useCallback } from 'react';
import { useLatest } from '@/ui/useLatest';

/**
 * Goes back, or to `fallback` if this screen was opened first. The returned function never changes, not
 * even with a new `fallback`, so it can be among the keys of a model.
 */
export function useGoBack(fallback: Href = '/(main)'): () => void {
  const router = useRouter();
  const latestFallback = useLatest(fallback);
  return useCallback(() => {
    if (router.canGoBack()) router.back();
    else router.replace(latestFallback());
  }, [router, latestFallback]);
}
