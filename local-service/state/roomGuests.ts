import { randomUUID } from 'node:crypto';
import type { AuthUser } from '@/model/account/authUser';
import type { RoomBrowserSession } from '@/model/room/room';
import { HttpError } from '../errors';
import type { Outbox } from '../outbox';
import type { Rooms } from './rooms';
import type { StoredRoom } from './storedRoom';

/** A person's browser with access to one room. */
interface Access {
  roomId: string;
  userId: string;
  sessionId: string;
}

export type AccessState = 'valid' | 'over' | 'removed';

const MOST_SESSIONS = 8;
export const ACCESS_SECONDS = 8 * 3600;

/** The browsers that have access to one room, and the meaning of their cookies. */
export class RoomGuests {
  private readonly accesses = new Map<string, Access>();
  /** People who have confirmed a phone number, by the secret in their browser's cookie. */
  private readonly visitors = new Map<string, string>();
  /** People who have yet to choose a name, by the token with which they may do so. */
  private readonly unnamed = new Map<string, string>();

  constructor(
    private readonly rooms: Rooms,
    private readonly outbox: Outbox,
  ) {}

  /** Adds the browser to the person's list of browsers. */
  addSession(
    room: StoredRoom,
    userId: string,
    fields: Partial<RoomBrowserSession> = {},
  ): RoomBrowserSession {
    const now = new Date();
    const session = {
      id: `browser_${randomUUID()}`,
      status: 'active',
      clientLabel: 'Browser',
      createdAt: now.toISOString(),
      lastSeenAt: now.toISOString(),
      expiresAt: new Date(now.getTime() + ACCESS_SECONDS * 1000).toISOString(),
      ...fields,
    };
    this.rooms.viewOf(room, userId).browserSessions.push(session);
    this.tellDevices(room, userId);
    return session;
  }

  /** Returns the secret for the browser's cookie. */
  letIn(room: StoredRoom, userId: string, clientLabel: string): string {
    const living = this.rooms.viewOf(room, userId).browserSessions.filter(isLiving);
    if (living.length >= MOST_SESSIONS) {
      throw new HttpError(409, 'room_browser_session_limit_reached');
    }
    const { id: sessionId } = this.addSession(room, userId, { clientLabel });
    const secret = randomUUID();
    this.accesses.set(secret, { roomId: room.id, userId, sessionId });
    return secret;
  }

  find(roomId: string, secret: string | undefined): Access | undefined {
    const access = this.accesses.get(secret ?? '');
    return access?.roomId === roomId ? access : undefined;
  }

  sessionOf({ roomId, userId, sessionId }: Access): RoomBrowserSession | undefined {
    const view = this.rooms.get(roomId).views.get(userId);
    return view?.browserSessions.find((session) => session.id === sessionId && isLiving(session));
  }

  stateOf(access: Access): AccessState {
    if (this.sessionOf(access)) return 'valid';
    const view = this.rooms.get(access.roomId).views.get(access.userId);
    return view?.membershipStatus === 'active' ? 'over' : 'removed';
  }

  setExpiry(room: StoredRoom, userId: string, expiresAt: string): void {
    for (const session of this.rooms.viewOf(room, userId).browserSessions) {
      session.expiresAt = expiresAt;
    }
    this.tellDevices(room, userId);
  }

  endSession(room: StoredRoom, userId: string, sessionId: string): void {
    const view = this.rooms.viewOf(room, userId);
    view.browserSessions = view.browserSessions.filter(({ id }) => id !== sessionId);
    this.tellDevices(room, userId);
  }

  private tellDevices({ id: roomId }: StoredRoom, userId: string): void {
    this.outbox.toAccount(userId, 'room.updated', { event: 'room.updated', roomId });
  }

  /** Returns the secret by which the browser is recognised when it applies. */
  remember(userId: string): string {
    const secret = randomUUID();
    this.visitors.set(secret, userId);
    return secret;
  }

  visitor = (secret: string | undefined): string | undefined => this.visitors.get(secret ?? '');

  /** Null for a person who already has a name. */
  nicknameSetup({ id, name, nameSetupRequired }: AuthUser) {
    if (!nameSetupRequired) return null;
    const token = randomUUID();
    this.unnamed.set(token, id);
    return { token, name };
  }

  /** A token can be used only once. */
  takeUnnamed(token: string): string {
    const userId = this.unnamed.get(token);
    if (!userId) throw new HttpError(410, 'nickname_setup_expired');
    this.unnamed.delete(token);
    return userId;
  }
}

const isLiving = ({ expiresAt }: RoomBrowserSession) => Date.parse(expiresAt) > Date.now();
