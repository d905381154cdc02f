import { useAuthStore } from '@/service/sign-in/authStore';

const accountId = () => useAuthStore.getState().user?.id;

/** A model's `isCurrent`: whether the account that is signed in now still is. */
export function whileSameAccount(): () => boolean {
  const first = accountId();
  return () => accountId() === first;
}
