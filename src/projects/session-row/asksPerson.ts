import { type Session, waitsForPerson } from '@/model/session/session';
import { canManageSession } from '@/model/session/sessionRules';
import { useAuthStore } from '@/service/sign-in/authStore';

/** Whether the session's agent has asked this person something, and does nothing until it has an answer. */
export const asksPerson = (session: Session): boolean =>
  waitsForPerson(session.activity) && canManageSession(session, useAuthStore.getState().user?.id);
