import { useAuthStore } from '@/service/sign-in/authStore';

const accountId = () => useAuthStore.getState().user?.id;

/** Remembers the signed-in account. The returned function tells whether this account is still signed in. */
export function whileSameAccount(): () => boolean {
  const first = accountId();
  return () => accountId() === first;
}
