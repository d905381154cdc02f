import type { Session } from '@/model/session/session';

/** What a notification opens: a room or a session. If it has both ids, it opens the room. */
export interface NotificationTarget {
  roomId?: string;
  sessionId?: string;
}

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined);

/**
 * Reads the target from a notification's data or a route's parameters. An id that is not a single text is
 * ignored.
 */
export function readNotificationTarget(data: unknown): NotificationTarget {
  const { roomId, sessionId } = (data ?? {}) as Record<string, unknown>;
  return { roomId: textOf(roomId), sessionId: textOf(sessionId) };
}

interface Screen {
  name: string;
  params?: Record<string, string>;
}

export interface NotificationNavigationState {
  index: 0;
  routes: [{ name: '(main)'; state: { index: number; routes: Screen[] } }];
}

type SessionPlace = Pick<Session, 'id' | 'machineId' | 'workDir'>;

function screensTo({ roomId, sessionId }: NotificationTarget, session?: SessionPlace): Screen[] {
  if (roomId) return [{ name: 'spaces/index' }, { name: 'room-workspace', params: { roomId } }];
  if (!sessionId) return [];
  const { machineId, workDir } = session?.id === sessionId ? session : {};
  return [
    { name: 'index' },
    ...(machineId && workDir ? [{ name: 'project', params: { machineId, workDir } }] : []),
    { name: 'chat/[sessionId]/index', params: { sessionId } },
  ];
}

/** Returns the target's screen, and beneath it the screens to which the back button leads. */
export function buildNotificationNavigationState(
  target: NotificationTarget,
  session?: SessionPlace,
): NotificationNavigationState | null {
  const routes = screensTo(target, session);
  if (routes.length === 0) return null;
  return { index: 0, routes: [{ name: '(main)', state: { index: routes.length - 1, routes } }] };
}
