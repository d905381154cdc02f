import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { delay } from '@/model/async/delay';
import { apiErrorStatus, isDenied } from '@/model/failure/apiErrorStatus';
import { readRoomMessage } from '@/model/read/readRoom';
import type {
  RoomJoinPolicy,
  RoomMessage,
  RoomMessageAttachment,
  RoomMessageDraft,
} from '@/model/room/room';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { isRecord } from '@/model/value/isRecord';
import { searchSent } from '@/rooms/conversation/findSent';
import { createRoomReadReport } from '@/rooms/conversation/roomReadReport';
import { readThrough } from '@/rooms/conversation/surfaceRules';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import type {
  GuestRoomAccess,
  GuestRoomClient,
  ScopedRoomBootstrap,
} from '@/web/room/guestRoomClient';
import { createGuestAccess, REOPEN_MS } from './guestAccess';
import { createGuestRoomMessages, type GuestRoomMessages } from './guestRoomMessages';
import { followRoomEvents, type RoomEventStreamPorts } from './roomEventStream';

export interface GuestRoomState extends GuestRoomMessages {
  /** "failed": the service did not answer, so it is unknown whether this browser has access. */
  phase: 'loading' | 'live' | 'unavailable' | 'failed';
  /** Set while the phase is "live". */
  access: GuestRoomAccess | null;
  /** The last opened attachment could not be loaded. */
  attachmentFailed: boolean;
}

export interface GuestRoomPorts
  extends Pick<RoomEventStreamPorts, 'url' | 'openSocket' | 'isHidden' | 'onVisibility'> {
  roomId: string;
  client: GuestRoomClient;
  /** Opens an attachment whose address is still being requested. */
  openFile(address: Promise<string>, attachment: RoomMessageAttachment): Promise<void>;
  /** Reloads the page, so that no data of the former guest stays. */
  reload(): void;
}

const CLOSED: Omit<GuestRoomState, 'phase'> = {
  access: null,
  messages: [],
  hasOlder: false,
  tail: null,
  loadingOlder: false,
  attachmentFailed: false,
  sent: {},
};

/** A connection can break without an event, so the service is asked regularly. */
const LOOK_MS = 45_000;

export type GuestRoomConversation = ReturnType<typeof createGuestRoomConversation>;

/**
 * A guest's view of one room. It keeps in memory what the service has sent since the page was
 * opened. When the access ends, all of it is deleted, and later answers are ignored.
 */
export function createGuestRoomConversation(ports: GuestRoomPorts) {
  const { roomId, client } = ports;
  const store = createStore<GuestRoomState>(() => ({ phase: 'loading', ...CLOSED }));
  const { getState, setState } = store;
  const visits = currentOnly();
  let isOpen = () => false;
  let stopFollowing = () => {};

  const readReport = createRoomReadReport({
    roomId,
    isVisible: () => !ports.isHidden(),
    getReadThrough: () => readThrough.guest(getState()),
    send: client.reportRead,
  });
  const messages = createGuestRoomMessages({
    client,
    getShown: getState,
    show,
    whileOpen: () => isOpen,
    isHidden: ports.isHidden,
    onFailure: doubtIfRefused,
  });
  const access = createGuestAccess({
    client,
    getHeld: () => getState().access,
    show: (held) => setState({ access: held }),
    whileOpen: () => isOpen,
    isHidden: ports.isHidden,
    onEnd: () => close('unavailable'),
    onOtherGuest() {
      close('loading');
      ports.reload();
    },
  });

  function close(phase: GuestRoomState['phase']): void {
    visits.cancel();
    messages.stop();
    access.stop();
    readReport.stop();
    stopFollowing();
    setState({ phase, ...CLOSED });
  }

  function doubtIfRefused(error: unknown): void {
    if (apiErrorStatus(error) === 401) void access.doubt();
  }

  /** After a network error, ask once more: the gate would ask for the phone number again. */
  async function tryAgain(error: unknown): Promise<ScopedRoomBootstrap> {
    const status = apiErrorStatus(error) ?? 0;
    if (status >= 400 && status < 500) throw error;
    await delay(REOPEN_MS);
    return client.bootstrap();
  }

  function show(change: Partial<GuestRoomState>): void {
    setState(change);
    readReport.update();
  }

  function recover(): void {
    messages.catchUp();
    void access.refresh();
  }

  function takeEvent(event: string, payload: unknown): void {
    if (!event.startsWith('room.')) return;
    const message =
      event === 'room.message.created' && isRecord(payload) && readRoomMessage(payload.message);
    if (message && message.roomId === roomId) messages.take(message);
    else recover();
  }

  function follow(): () => void {
    /** The first connection loads only messages: the room's data is new. Later ones load both. */
    let opened = messages.catchUp;
    const looks = setInterval(messages.catchUp, LOOK_MS);
    return endAll(
      () => clearInterval(looks),
      followRoomEvents({
        ...ports,
        onSeen() {
          access.seenAgain();
          opened = recover;
          readReport.update();
          messages.catchUp();
        },
        onOpened() {
          opened();
          opened = recover;
        },
        onEvent: takeEvent,
        onAccessEnded: () => close('unavailable'),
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
        const { messages: newest, hasOlder, ...given } = await client.bootstrap().catch(tryAgain);
        if (!isWanted()) return;
        const tail = newest.at(-1)?.sequence ?? '0';
        setState({ phase: 'live', access: given, messages: newest, hasOlder, tail });
        access.hold(given);
      } catch (error) {
        if (isWanted()) close(isDenied(error) ? 'unavailable' : 'failed');
        return;
      }
      if (!isWanted()) return;
      readReport.update();
      stopFollowing = follow();
    },
    stop: () => close('loading'),

    follow: messages.follow,
    loadOlder: messages.loadOlder,
    checkGuest: access.checkGuest,

    /** Rejects unless the service has accepted the message. */
    async sendMessage(draft: RoomMessageDraft): Promise<RoomMessage> {
      const isWanted = isOpen;
      try {
        await access.checkGuest();
        const message = await client.send(draft);
        if (isWanted()) messages.take(message, { sent: {} });
        return message;
      } catch (error) {
        if (isWanted()) doubtIfRefused(error);
        throw error;
      }
    },

    /** Asks whether the service has a message whose answer was lost. */
    async hasSent(trace: RoomMessageTrace): Promise<boolean> {
      const isWanted = isOpen;
      const accountId = getState().access?.currentUser.id ?? '';
      const sent = await searchSent(messages.listNewer, trace, accountId);
      if (sent && isWanted()) messages.take(sent, { sent: {} });
      return sent !== undefined;
    },

    async openAttachment(attachment: RoomMessageAttachment): Promise<void> {
      const isWanted = isOpen;
      setState({ attachmentFailed: false });
      try {
        await ports.openFile(client.attachmentAddress(attachment.attachmentId), attachment);
      } catch {
        if (isWanted()) setState({ attachmentFailed: true });
      }
    },

    /** Call this with a newer join policy, which the service sends with the invitation link. */
    setJoinPolicy(joinPolicy: RoomJoinPolicy): void {
      const held = getState().access;
      if (held) setState({ access: { ...held, room: { ...held.room, joinPolicy } } });
    },
  };
}
