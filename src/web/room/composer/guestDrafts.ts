import { subscribeAppActivity } from '@/platform/appState';
import { hasTabs } from '@/platform/browserPage';
import { windowStorage } from '@/platform/windowStorage';
import type { RoomDraftStore } from '@/rooms/composer/roomDraftStore';
import type { RoomDraft } from '@/storage/documents/roomDrafts';

const KEY = 'vantorel:guestDrafts';

/**
 * In a browser without tabs, a file or a link replaces this page, and the phone may end the page while other apps are
 * used. The drafts are stored here meanwhile, until the guest is back or closes the browser. Null in other browsers:
 * there, drafts are only in the page's memory.
 */
const session = hasTabs() ? null : windowStorage('session');

/** By room and guest. */
const drafts = new Map<string, RoomDraft>(JSON.parse(session?.getItem(KEY) ?? '[]'));

if (session) subscribeAppActivity(() => session.setItem(KEY, JSON.stringify([...drafts])));

/** A guest's unsent text. Several guests may share the page, and each gets only their own text. */
export function guestDraftStore(roomId: string, guestId: string): RoomDraftStore {
  const key = `${roomId} ${guestId}`;
  return {
    get: () => drafts.get(key) ?? null,
    save: (draft) => void drafts.set(key, draft),
    written: async () => {},
    subscribe: () => () => {},
  };
}

/** Call this when the room's page closes. */
export const forgetGuestDrafts = (): void => drafts.clear();
