import { useEffect, useState } from 'react';
import { useAuthStore } from '@/service/sign-in/authStore';

/** Signs this tab in as the person who is signed in to the app in this browser now, or as nobody. */
async function restoreSignIn(): Promise<void> {
  const { followOtherTabs, loadFromStorage } = useAuthStore.getState();
  await followOtherTabs();
  if (!useAuthStore.getState().isAuthenticated) await loadFromStorage();
}

/** Loads the stored sign-in. Returns true when this is done. Pages that need no account don't use this. */
export function useSignInRestored(): boolean {
  const [restored, setRestored] = useState(false);
  useEffect(() => {
    // If the stored sign-in can't be read, nobody is signed in.
    restoreSignIn()
      .catch(() => {})
      .then(() => setRestored(true));
  }, []);
  return restored;
}
