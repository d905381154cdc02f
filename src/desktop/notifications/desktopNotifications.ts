import { type RoomBusEvent, subscribeRoomEvents } from '@/model/room/roomEvents';
import { type SessionChange, subscribeSessionChanges } from '@/model/session/sessionChanges';
import { getRoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { type DesktopNotification, getDesktopControlBridge } from '@/platform/desktopHost/bridge';
import { useAuthStore } from '@/service/sign-in/authStore';

type Kind = DesktopNotification['kind'];
type Texts = Record<Kind, Pick<DesktopNotification, 'title' | 'body'>>;

/**
 * The texts of notifications. They are not in `i18n/`, because they are shown by the operating system and
 * not by the app.
 */
const ENGLISH: Texts = {
  'room.message': {
    title: 'New group message',
    body: 'A group has a new message. Click to view it.',
  },
  'session.completed': {
    title: 'Task completed',
    body: 'An Agent task finished. Click to view it.',
  },
  'agent.attention': {
    title: 'Task needs attention',
    body: 'An Agent task needs your attention. Click to view it.',
  },
};

const CHINESE: Texts = {
  'room.message': { title: '群聊有新消息', body: '群聊中有一条新消息，点击查看。' },
  'session.completed': { title: '任务已完成', body: 'Agent 已完成任务，点击查看。' },
  'agent.attention': { title: '任务需要处理', body: 'Agent 任务需要你处理，点击查看。' },
};

const build = (
  kind: Kind,
  target: DesktopNotification['target'],
  language: string,
): DesktopNotification => ({
  kind,
  ...(/^en/i.test(language) ? ENGLISH : CHINESE)[kind],
  target,
});

/** Returns null unless a known session needs attention for a new reason (`lastAttentionId`). */
export function buildDesktopSessionNotification(
  { previous, session }: SessionChange,
  language = 'zh',
): DesktopNotification | null {
  if (!previous || (session.attentionCount ?? 0) <= (previous.attentionCount ?? 0)) return null;
  const { id, status, lastAttentionId } = session;
  if (lastAttentionId && lastAttentionId === previous.lastAttentionId) return null;
  const kind = status === 'completed' ? 'session.completed' : 'agent.attention';
  return build(kind, { kind: 'session', id }, language);
}

export function buildDesktopRoomNotification(
  news: RoomBusEvent,
  accountId?: string,
  language = 'zh',
): DesktopNotification | null {
  if (news.event !== 'room.message.created' || !news.message) return null;
  const { kind, author } = news.message;
  if (kind === 'system' || (accountId && author.ownerUserId === accountId)) return null;
  return build('room.message', { kind: 'room', id: news.roomId }, language);
}

/** Whether the person has muted this kind of message: mentions ("@" and the person's name), or all others. */
function isMuted(roomId: string, text: string): boolean {
  const { user } = useAuthStore.getState();
  const room = getRoomListSnapshot(user?.id)?.rooms.find(({ id }) => id === roomId);
  const { muteRegularNotifications, muteMentionNotifications } = room?.roomDetail ?? {};
  const self = room?.avatarMembers?.find(
    ({ ownerUserId, principalType }) => principalType === 'human' && ownerUserId === user?.id,
  );
  const name = self?.displayAlias || user?.name;
  const isMention = !!name && text.includes(`@${name}`);
  return (isMention ? muteMentionNotifications : muteRegularNotifications) === true;
}

/** Returns false if nothing was passed to the host. A failure of the host is ignored. */
function publish(notification: DesktopNotification | null): boolean {
  const notifications = getDesktopControlBridge()?.notifications;
  if (!notification || !notifications?.show) return false;
  notifications.show(notification).catch(() => {});
  return true;
}

export const publishDesktopSessionNotification = (change: SessionChange, language: string) =>
  publish(buildDesktopSessionNotification(change, language));

export function publishDesktopRoomNotification(news: RoomBusEvent, language: string): boolean {
  const accountId = useAuthStore.getState().user?.id;
  const notification = buildDesktopRoomNotification(news, accountId, language);
  if (!notification || news.event !== 'room.message.created') return false;
  return !isMuted(news.roomId, news.message?.text ?? '') && publish(notification);
}

/** Shows system notifications for new messages and finished tasks, until the returned function is called. */
export function startDesktopNotifications(language: () => string): () => void {
  const ends = [
    subscribeSessionChanges((change) => publishDesktopSessionNotification(change, language())),
    subscribeRoomEvents((news) => publishDesktopRoomNotification(news, language())),
  ];
  return () => {
    for (const end of ends) end();
  };
}
