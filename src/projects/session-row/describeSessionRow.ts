import type { TFunction } from 'i18next';
import type { Session } from '@/model/session/session';
import { hasSessionExternalChannel, isSessionPinned } from '@/model/session/sessionList';
import { UNTITLED } from './untitled';

export interface SessionOffer {
  action: 'togglePin' | 'toggleUnread' | 'rename';
  label: string;
}

interface Beholder {
  accountId: string | undefined;
  unreadCount: number;
}

/** What the row of a session says on every surface, and what its menu offers. */
export function describeSessionRow(
  session: Session,
  { accountId, unreadCount }: Beholder,
  t: TFunction,
) {
  /**
   * Only one's own session can be renamed or deleted from a list. Who may write in it, the service
   * says: `canManageSession`.
   */
  const isOwn = !!accountId && session.userId === accountId;
  const isPinned = isSessionPinned(session);
  const offers: SessionOffer[] = [
    { action: 'togglePin', label: t(isPinned ? 'unpin_session' : 'pin_session') },
    { action: 'toggleUnread', label: t(unreadCount > 0 ? 'mark_read' : 'mark_unread') },
  ];
  if (isOwn) offers.push({ action: 'rename', label: t('rename_session') });
  return {
    title: session.title || t(UNTITLED.list),
    isOwn,
    /** Another account runs it, on a machine that is shared with this one. */
    isReadOnly: !isOwn && !!session.sharedMachineSession,
    isPinned,
    isExternal: hasSessionExternalChannel(session),
    offers,
  };
}

/** Empty where the service has not told whose session it is. */
export const sessionOwnerName = (
  session: Pick<Session, 'ownerName' | 'ownerPhone' | 'ownerEmail'> | undefined,
): string => session?.ownerName || session?.ownerPhone || session?.ownerEmail || '';
