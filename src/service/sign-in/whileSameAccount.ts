import { useAuthStore } from '@/service/sign-in/authStore';

const accountId = () => useAuthStore.getState().user?.id;

/** Gives a function that tells whether the account that is signed in now still is. */
export function whileSameAccount(): () => boolean {
  const first = accountId();
  return () => accountId() === first;
}
