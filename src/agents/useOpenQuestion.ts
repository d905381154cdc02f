import { useTranslation } from 'react-i18next';
import type { Session } from '@/model/session/session';
import { asksPerson } from '@/model/session/sessionList';
import { useSessionsStore } from '@/model/stores/sessionsStore';

let last: { sessions: readonly Session[]; asking: ReadonlySet<string> } = {
  sessions: [],
  asking: new Set(),
};

/** Searches all sessions only once for each change. While an agent works, there are many changes a second. */
function sessionsThatAsk(sessions: readonly Session[]): ReadonlySet<string> {
  if (last.sessions !== sessions) {
    const asking = sessions.filter(asksPerson).map(({ id }) => id);
    last = { sessions, asking: new Set(asking) };
  }
  return last.asking;
}

/** The text "Approval needed" while an agent waits for the person's answer in one of these sessions, and otherwise false. */
export function useOpenQuestion(sessions: readonly Pick<Session, 'id'>[]): string | false {
  const { t } = useTranslation();
  const isOpen = useSessionsStore((state) => {
    const asking = sessionsThatAsk(state.sessions);
    return sessions.some(({ id }) => asking.has(id));
  });
  return isOpen && t('approval_pending_title');
}
