/*
 * Feeds raw notification data through the reader and then the builder, as the app does when a
 * notification opens, and compares the stack of screens that results.
 */
import { expect, test } from 'vitest';
import {
  buildNotificationNavigationState,
  readNotificationTarget,
} from '@/shell/push/notificationTarget';

const session = { id: 's', machineId: 'm', workDir: '/w' };
const chat = { name: 'chat/[sessionId]/index', params: { sessionId: 's' } };
const project = { name: 'project', params: { machineId: 'm', workDir: '/w' } };
const room = { name: 'room-workspace', params: { roomId: 'r' } };
const home = { name: 'index' };

test.each([
  [{ sessionId: 's' }, session, [home, project, chat]],
  [{ sessionId: 's' }, undefined, [home, chat]],
  [{ sessionId: 's' }, { ...session, workDir: '' }, [home, chat]],
  [{ sessionId: 's' }, { ...session, id: 'other' }, [home, chat]],
  [{ sessionId: 's', roomId: 'r' }, session, [{ name: 'spaces/index' }, room]],
  [{ sessionId: ['s', 't'], roomId: 7 }, session, null],
  [null, undefined, null],
])(
  'the screens for a notification with %j, when the known session is %j',
  (data, known, routes) => {
    const state = buildNotificationNavigationState(readNotificationTarget(data), known);
    // The last screen is the visible one, so the index is one less than the number of routes: 2
    // for home, project and chat. Without a usable id, as with a list of sessions and the number
    // 7, both sides become null.
    expect(state?.routes[0].state ?? null).toEqual(routes && { index: routes.length - 1, routes });
  },
);
