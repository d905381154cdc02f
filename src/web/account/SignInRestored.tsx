import { type ReactNode, useEffect, useState } from 'react';
import { useAuthStore } from '@/service/sign-in/authStore';
import { LoadState } from '@/ui/status/LoadState';

/** Waits for the account that this browser may have kept. Pages without one never read it. */
export function SignInRestored({ children }: { children: ReactNode }) {
  const [restored, setRestored] = useState(false);
  useEffect(() => {
    const { isAuthenticated, loadFromStorage } = useAuthStore.getState();
    const reading = isAuthenticated ? Promise.resolve() : loadFromStorage();
    // Without a record that can be read, nobody is signed in.
    reading.catch(() => {}).then(() => setRestored(true));
  }, []);
  return restored ? children : <LoadState state="loading" />;
}
