import type { Session } from '@/model/session/session';
import { isSessionPinned } from '@/model/session/sessionList';
import { serviceNowText } from '@/service/http/serviceClock';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import { newestWatermark } from '@/sync/engine/waitingChanges';
import { isShownUnread } from './sessionUnreadCounts';

export type MarkingRuntime = Pick<
  typeof accountRuntime,
  'updateSessionUserState' | 'markSessionRead'
>;

/** Pins a session, or marks it as read or unread. If the service refuses this, the row shows the old state again. */
export const createSessionMarks = (runtime: MarkingRuntime) => ({
  togglePin(session: Session): void {
    const pinned = !isSessionPinned(session);
    runtime.updateSessionUserState(session.id, { pinned }).catch(() => {});
  },

  toggleUnread(session: Session): void {
    const { id, localCreationState } = session;
    const isUnread = isShownUnread(session);
    // A draft session has no messages to read, so only its "unread" mark can be removed.
    const change =
      isUnread && localCreationState !== 'draft'
        ? runtime.markSessionRead(id, serviceNowText(), newestWatermark(session))
        : runtime.updateSessionUserState(id, { manualUnread: !isUnread });
    change.catch(() => {});
  },
});
