import { type RoomBusEvent, subscribeRoomEvents } from '@/model/room/roomEvents';
import { endAll } from '@/model/screen/whenever';
import { type SessionChange, subscribeSessionChanges } from '@/model/session/sessionChanges';
import { isAttentionRead, mayAnswer } from '@/model/session/sessionList';
import { type Language, languageOf } from '@/model/text/language';
import { type DesktopNotification, getDesktopControlBridge } from '@/platform/desktopHost/bridge';
import { useAuthStore } from '@/service/sign-in/authStore';
import { createMuting, type MutingClient } from './muting';

type Kind = DesktopNotification['kind'];
type Texts = Record<Kind, Pick<DesktopNotification, 'title' | 'body'>>;

/**
 * The texts of notifications. They are not in `i18n/`, because they are shown by the operating system and
 * not by the app.
 */
const TEXTS: Record<Language, Texts> = {
  zh: {
    'room.message': { title: '群聊有新消息', body: '群聊中有一条新消息，点击查看。' },
    'session.completed': { title: '任务已完成', body: 'Agent 已完成任务，点击查看。' },
    'agent.attention': { title: '任务需要处理', body: 'Agent 任务需要你处理，点击查看。' },
  },
  en: {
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
  },
};

const build = (
  kind: Kind,
  target: DesktopNotification['target'],
  language: string,
): DesktopNotification => ({
  kind,
  ...TEXTS[languageOf(language) ?? 'zh'][kind],
  target,
});

/**
 * Returns null unless a known session needs attention for a new reason (`lastAttentionId`), which the person has
 * not seen on another device yet. A colleague's session that the person can only read needs the colleague's attention.
 */
export function buildDesktopSessionNotification(
  { previous, session }: SessionChange,
  language = 'zh',
): DesktopNotification | null {
  if (!previous || (session.attentionCount ?? 0) <= (previous.attentionCount ?? 0)) return null;
  if (!mayAnswer(session)) return null;
  const { id, status, lastAttentionId } = session;
  if (lastAttentionId && lastAttentionId === previous.lastAttentionId) return null;
  if (session.userState && isAttentionRead(session)) return null;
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

/** Returns false if nothing was passed to the host. A failure of the host is ignored. */
function publish(notification: DesktopNotification | null): boolean {
  const notifications = getDesktopControlBridge()?.notifications;
  if (!notification || !notifications?.show) return false;
  notifications.show(notification).catch(() => {});
  return true;
}

export const publishDesktopSessionNotification = (change: SessionChange, language: string) =>
  publish(buildDesktopSessionNotification(change, language));

/** Resolves to false if nothing was passed to the host. */
export async function publishDesktopRoomNotification(
  news: RoomBusEvent,
  accountId: string,
  language: string,
  isMuted: ReturnType<typeof createMuting>,
): Promise<boolean> {
  const notification = buildDesktopRoomNotification(news, accountId, language);
  if (!notification || news.event !== 'room.message.created') return false;
  if (await isMuted(news.roomId, news.message?.text ?? '')) return false;
  // The person may have signed out meanwhile.
  return useAuthStore.getState().user?.id === accountId && publish(notification);
}

/**
 * Shows system notifications for new messages and finished tasks of the signed-in account, until the returned
 * function is called.
 */
export function startDesktopNotifications(
  accountId: string,
  client: MutingClient,
  language: () => string,
): () => void {
  const isMuted = createMuting(accountId, client);
  return endAll(
    subscribeSessionChanges((change) => publishDesktopSessionNotification(change, language())),
    subscribeRoomEvents(
      (news) => void publishDesktopRoomNotification(news, accountId, language(), isMuted),
    ),
  );
}
