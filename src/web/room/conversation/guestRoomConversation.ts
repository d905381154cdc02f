import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { delay } from '@/model/async/delay';
import { wakeAt } from '@/model/async/wakeAt';
import { apiErrorStatus, isDenied } from '@/model/failure/apiErrorStatus';
import { keepingHeld, listedCount } from '@/model/read/answers';
import { readRoomMessage } from '@/model/read/readRoom';
import type {
  RoomJoinPolicy,
  RoomMessage,
  RoomMessageDraft,
  RoomSequence,
} from '@/model/room/room';
import {
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
  mergeRoomMessages,
} from '@/model/room/roomSequence';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { toMs } from '@/model/text/time';
import { orHeld } from '@/model/value/deepEqual';
import { isRecord } from '@/model/value/isRecord';
import { findSent } from '@/rooms/conversation/findSent';
import { createRoomReadReport } from '@/rooms/conversation/roomReadReport';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import { RetryTimer } from '@/sync/engine/retryTimer';
import { replicaLoop } from '@/sync/replica/replicaLoop';
import {
  type GuestRoomAccess,
  type GuestRoomClient,
  SCOPED_ROOM_PAGE_SIZE,
  type ScopedRoomBootstrap,
} from '@/web/room/guestRoomClient';
import { followRoomEvents, type RoomEventStreamPorts } from './roomEventStream';

export interface GuestRoomState {
  /** "failed": nobody has said whether this browser has access. */
  phase: 'loading' | 'live' | 'unavailable' | 'failed';
  /** Set while the room is live. */
  access: GuestRoomAccess | null;
  /** Each once, in ascending sequence. */
  messages: readonly RoomMessage[];
  hasOlder: boolean;
  loadingOlder: boolean;
  /** That of the last attachment that was opened. */
  attachmentFailed: boolean;
  /** A new one whenever the guest has sent something: they are led to it, wherever they read. */
  sent: object;
}

export interface GuestRoomPorts
  extends Pick<RoomEventStreamPorts, 'url' | 'openSocket' | 'isHidden' | 'onVisibility'> {
  roomId: string;
  client: GuestRoomClient;
  /** Opens an address that is still being asked for. */
  openAddress(address: Promise<string>): Promise<void>;
}

const CLOSED: Omit<GuestRoomState, 'phase'> = {
  access: null,
  messages: [],
  hasOlder: false,
  loadingOlder: false,
  attachmentFailed: false,
  sent: {},
};

/** A connection can die without a word, so the service is asked now and then. */
const LOOK_MS = 45_000;
const REOPEN_MS = 1500;

const endsAccess = (error: unknown, ...statuses: number[]): boolean =>
  statuses.includes(apiErrorStatus(error) ?? 0);

export type GuestRoomConversation = ReturnType<typeof createGuestRoomConversation>;

/**
 * A guest's view of one room. It holds what the service has told since the page was opened, and
 * nothing of that once the access has ended, after which no late answer counts.
 *
 * Up to the tail no message is missing. Only a page or the very next sequence moves it; whatever
 * lies beyond asks for a catch-up, and nothing beyond it is reported as read.
 */
export function createGuestRoomConversation(ports: GuestRoomPorts) {
  const { roomId, client } = ports;
  const store = createStore<GuestRoomState>(() => ({ phase: 'loading', ...CLOSED }));
  const { getState, setState } = store;
  const visits = currentOnly();
  const refreshes = currentOnly();
  let isOpen = () => false;
  let tail: RoomSequence = '0';
  let stopFollowing = () => {};
  let stopExpiry = () => {};

  /** The list keeps what it shows. */
  let isReadingOlder = false;
  /** A refusal is being checked. */
  let isDoubted = false;

  const readReport = createRoomReadReport({ send: client.reportRead });
  const catchUps = replicaLoop({ pass: catchUp, onFailure: catchUpFailed });
  const catchUpRetry = new RetryTimer(() => void catchUps.request());
  const refreshRetry = new RetryTimer(() => void refresh());

  function close(phase: GuestRoomState['phase']): void {
    visits.cancel();
    catchUpRetry.reset();
    refreshRetry.reset();
    readReport.stop();
    stopExpiry();
    stopFollowing();
    setState({ phase, ...CLOSED });
  }
  const endAccess = () => close('unavailable');

  /** With the access goes all that the guest has written, and one refusal may be a proxy's. */
  async function doubtAccess(): Promise<void> {
    if (isDoubted) return;
    isDoubted = true;
    const isWanted = isOpen;
    await delay(REOPEN_MS);
    isDoubted = false;
    if (isWanted()) void refresh(endAccess);
  }

  /** A moment without a network must not make anybody prove their number anew. */
  async function tryAgain(error: unknown): Promise<ScopedRoomBootstrap> {
    const status = apiErrorStatus(error) ?? 0;
    if (status >= 400 && status < 500) throw error;
    await delay(REOPEN_MS);
    return client.bootstrap();
  }

  function hold(next: GuestRoomAccess, change?: Partial<GuestRoomState>): void {
    const { access: held } = getState();
    const members = orHeld(held?.members ?? [], keepingHeld(next.members, held?.members ?? []));
    const access = { ...next, members };
    setState({ access, ...change });
    stopExpiry();
    const expiry = toMs(access.expiresAt);
    const expire = () => {
      if (Date.now() >= expiry) endAccess();
      else stopExpiry = wakeAt(expiry, expire);
    };
    expire();
  }

  function add(messages: readonly RoomMessage[], change?: Partial<GuestRoomState>): void {
    setState({ messages: mergeRoomMessages(getState().messages, messages), ...change });
    reportRead();
  }

  function reportRead(): void {
    if (getState().messages.length > 0 && !ports.isHidden()) readReport.read(roomId, tail);
  }

  /** One message that was announced, or that the guest has sent. */
  function take(message: RoomMessage, change?: Partial<GuestRoomState>): void {
    const isNext = !isAfter(message.sequence, incrementRoomSequence(tail));
    if (isNext) tail = maxRoomSequence(tail, message.sequence);
    add([message], change);
    if (!isNext) void catchUps.request();
  }

  async function catchUp(): Promise<void> {
    const isWanted = isOpen;
    while (isWanted() && !ports.isHidden()) {
      const page = await client.newer(tail);
      if (!isWanted()) return;
      const end = page.at(-1)?.sequence ?? '0';
      const isFurther = isAfter(end, tail);
      const isLast = !isFurther || listedCount(page) < SCOPED_ROOM_PAGE_SIZE;
      if (!isLast && !isReadingOlder && (await beginAnew())) continue;
      if (!isWanted()) return;
      if (isFurther) {
        tail = end;
        add(page);
      }
      if (isLast) break;
    }
    catchUpRetry.reset();
  }

  /**
   * So much was missed that the newest messages come first, as when the page was opened. False where
   * the service does not have them at hand.
   */
  async function beginAnew(): Promise<boolean> {
    const isWanted = isOpen;
    const { messages, hasOlder } = await client.bootstrap();
    const end = messages.at(-1)?.sequence;
    if (!isWanted() || !end || !isAfter(end, tail)) return false;
    tail = end;
    // What has come while they were on their way stays.
    const newer = getState().messages.filter(({ sequence }) => isAfter(sequence, end));
    setState({ messages: mergeRoomMessages(messages, newer), hasOlder });
    reportRead();
    return true;
  }

  function catchUpFailed(error: unknown): void {
    if (!isOpen()) return;
    if (endsAccess(error, 401)) void doubtAccess();
    catchUpRetry.schedule();
  }

  /** Of two answers the older one may come last. */
  async function refresh(onRefused: () => unknown = doubtAccess): Promise<void> {
    if (ports.isHidden()) return;
    const isWanted = isOpen;
    const isNewest = refreshes.begin();
    try {
      const { messages: _, hasOlder: __, ...access } = await client.bootstrap();
      if (!isWanted() || !isNewest()) return;
      refreshRetry.reset();
      hold(access);
    } catch (error) {
      if (!isWanted()) return;
      if (endsAccess(error, 401, 403)) onRefused();
      else if (isNewest()) refreshRetry.schedule();
    }
  }

  function recover(): void {
    void catchUps.request();
    void refresh();
  }

  function takeEvent(event: string, payload: unknown): void {
    if (!event.startsWith('room.')) return;
    const message =
      event === 'room.message.created' && isRecord(payload) && readRoomMessage(payload.message);
    if (message && message.roomId === roomId) take(message);
    else recover();
  }

  function follow(): () => void {
    const look = (): void => void catchUps.request();
    /** What the room was like when the first connection opened has only just been told. */
    let opened = look;
    const looks = setInterval(look, LOOK_MS);
    return endAll(
      () => clearInterval(looks),
      followRoomEvents({
        ...ports,
        onSeen() {
          reportRead();
          look();
        },
        onOpened() {
          opened();
          opened = recover;
        },
        onEvent: takeEvent,
        onAccessEnded: endAccess,
      }),
    );
  }

  return {
    ...readable(store),

    async start(): Promise<void> {
      isOpen = visits.begin();
      const isWanted = isOpen;
      setState({ phase: 'loading', ...CLOSED });
      try {
        const { messages, hasOlder, ...access } = await client.bootstrap().catch(tryAgain);
        if (!isWanted()) return;
        tail = messages.at(-1)?.sequence ?? '0';
        hold(access, { phase: 'live', messages, hasOlder });
      } catch (error) {
        if (isWanted()) close(isDenied(error) ? 'unavailable' : 'failed');
        return;
      }
      if (!isWanted()) return;
      reportRead();
      stopFollowing = follow();
    },
    stop: () => close('loading'),

    /** Whether the newest messages are in view. */
    follow(follows: boolean): void {
      isReadingOlder = !follows;
    },

    async loadOlder(): Promise<void> {
      const { messages, hasOlder, loadingOlder } = getState();
      const [first] = messages;
      if (!first || !hasOlder || loadingOlder) return;
      const isWanted = isOpen;
      setState({ loadingOlder: true });
      const page = await client.older(first.sequence).catch(() => null);
      if (!isWanted()) return;
      if (page) add(page.messages, { hasOlder: page.hasMore, loadingOlder: false });
      else setState({ loadingOlder: false });
    },

    /** Fails unless the service has taken the message. */
    async sendMessage(draft: RoomMessageDraft): Promise<void> {
      const isWanted = isOpen;
      try {
        const message = await client.send(draft);
        if (isWanted()) take(message, { sent: {} });
      } catch (error) {
        if (isWanted() && endsAccess(error, 401)) void doubtAccess();
        throw error;
      }
    },

    /** Asks the service for a message whose answer was lost. */
    async hasSent(trace: RoomMessageTrace): Promise<boolean> {
      const isWanted = isOpen;
      for (let { after } = trace; ; ) {
        const page = await client.newer(after);
        const sent = findSent(page, trace, getState().access?.currentUser.id ?? '');
        if (sent && isWanted()) take(sent, { sent: {} });
        const end = page.at(-1)?.sequence ?? after;
        const isLast = listedCount(page) < SCOPED_ROOM_PAGE_SIZE || !isAfter(end, after);
        if (sent || isLast) return sent !== undefined;
        after = end;
      }
    },

    async openAttachment(attachmentId: string): Promise<void> {
      const isWanted = isOpen;
      setState({ attachmentFailed: false });
      try {
        await ports.openAddress(client.attachmentAddress(attachmentId));
      } catch {
        if (isWanted()) setState({ attachmentFailed: true });
      }
    },

    /** The service tells it with the invitation too. */
    setJoinPolicy(joinPolicy: RoomJoinPolicy): void {
      const { access } = getState();
      if (access) setState({ access: { ...access, room: { ...access.room, joinPolicy } } });
    },
  };
}
