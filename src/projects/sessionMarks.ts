import type { Session } from '@/model/session/session';
import { isSessionPinned } from '@/model/session/sessionList';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import { isShownUnread } from './sessionUnreadCounts';

export type MarkingRuntime = Pick<
  typeof accountRuntime,
  'updateSessionUserState' | 'markSessionRead'
>;

/** The person's own marks on a session. A failure says nothing: the row goes on showing what holds. */
export const createSessionMarks = (runtime: MarkingRuntime) => ({
  togglePin(session: Session): void {
    const pinned = !isSessionPinned(session);
    runtime.updateSessionUserState(session.id, { pinned }).catch(() => {});
  },

  toggleUnread(session: Session): void {
    const { id, localCreationState } = session;
    const isUnread = isShownUnread(session);
    // A draft has nothing to read: only its mark can be taken off.
    const change =
      isUnread && localCreationState !== 'draft'
        ? runtime.markSessionRead(id, new Date().toISOString())
        : runtime.updateSessionUserState(id, { manualUnread: !isUnread });
    change.catch(() => {});
  },
});
