import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { accountRuntime } from '@/sync/account/accountRuntime';

/** Stores a new session, and then shows it in the lists. Fails if its owner is not signed in any more. */
export async function keepSession(
  session: Session,
  runtime: Pick<typeof accountRuntime, 'persistSession'> = accountRuntime,
): Promise<void> {
  const requireOwner = () => {
    if (useAuthStore.getState().user?.id !== session.userId) throw new Error('Account changed');
  };
  requireOwner();
  await runtime.persistSession(session);
  requireOwner();
  useSessionsStore.getState().upsertSession(session);
}
