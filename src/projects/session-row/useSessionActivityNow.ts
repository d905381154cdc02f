import type { Session } from '@/model/session/session';
import { useRedrawAt } from '@/ui/time/useRedrawAt';
import { nextSessionActivityExpiry } from './sessionDisplay';

/** The present; the caller is drawn again when one of the sessions' activities turns stale. */
export function useSessionActivityNow(sessions: readonly Pick<Session, 'activity'>[]): number {
  const now = Date.now();
  useRedrawAt(nextSessionActivityExpiry(sessions, now));
  return now;
}
