import type { ReactNode } from 'react';
import { LoadState } from '@/ui/status/LoadState';
import { useSignInRestored } from './useSignInRestored';

/** Loads the stored sign-in before showing its children. */
export function SignInRestored({ children }: { children: ReactNode }) {
  return useSignInRestored() ? children : <LoadState state="loading" />;
}
