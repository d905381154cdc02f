import { type ReactNode, useEffect, useState } from 'react';
import { useAuthStore } from '@/service/sign-in/authStore';
import { LoadState } from '@/ui/status/LoadState';

/** Loads the stored sign-in before showing its children. Pages that need no account don't use this. */
export function SignInRestored({ children }: { children: ReactNode }) {
  const [restored, setRestored] = useState(false);
  useEffect(() => {
    const { isAuthenticated, loadFromStorage } = useAuthStore.getState();
    const reading = isAuthenticated ? Promise.resolve() : loadFromStorage();
    // If the stored sign-in can't be read, nobody is signed in.
    reading.catch(() => {}).then(() => setRestored(true));
  }, []);
  return restored ? children : <LoadState state="loading" />;
}
