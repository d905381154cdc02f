import { type Href, useRouter } from 'expo-router';
import { useCallback } from 'react';

/** Goes back, or to the screen's natural parent when it was the first one opened. */
export function useGoBack(fallback: Href = '/(main)'): () => void {
  const router = useRouter();
  return useCallback(() => {
    if (router.canGoBack()) router.back();
    else router.replace(fallback);
  }, [router, fallback]);
}
