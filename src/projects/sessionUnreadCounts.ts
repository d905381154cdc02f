import { create } from 'zustand';
import { shallow } from 'zustand/shallow';
import type { Session } from '@/model/session';
import { countSessionUnreadVisibleMessages } from '@/model/unreadMessages';

/** By session id. */
export type SessionUnreadCounts = ReadonlyMap<string, number>;

const useCounts = create<{ counts: SessionUnreadCounts }>(() => ({ counts: new Map() }));

export const useSessionUnreadCounts = (): SessionUnreadCounts => useCounts(({ counts }) => counts);

/** Nobody is drawn again unless a count has changed. */
export function refreshSessionUnreadCounts(sessions: readonly Session[]): void {
  const counts = new Map(
    sessions.map((session) => [session.id, countSessionUnreadVisibleMessages({ session })]),
  );
  if (!shallow(counts, useCounts.getState().counts)) useCounts.setState({ counts });
}
