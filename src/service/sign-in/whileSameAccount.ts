import { useAuthStore } from '@/service/sign-in/authStore';

const accountId = () => useAuthStore.getState().user?.id;

/** Returns a function that tells whether the same account is still signed in as at this moment. */
export function whileSameAccount(): () => boolean {
  const first = accountId();
  return () => accountId() === first;
}
