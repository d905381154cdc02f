import type { Room, RoomMember, RoomMessage, RoomMessageDraft } from '@/model/room/room';
import type { RoomMembership } from '@/model/room/roomMembership';
import type { ScreenModel } from '@/model/screen/screenModel';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import type { ShownMessages } from './roomTail';

export type RoomLoadPhase = 'loading' | 'ready' | 'forbidden' | 'failed';

export interface RoomConversationState extends ShownMessages {
  room: Room | null;
  /** Null while it is not known. */
  membership: RoomMembership | null;
  members: RoomMember[];
  loadingOlder: boolean;
  olderLoadFailed: boolean;
  state: RoomLoadPhase;
  /** All that was said before the opening is there: what comes now is news. */
  hasCaughtUp: boolean;
}

export const EMPTY_ROOM_CONVERSATION: RoomConversationState = {
  room: null,
  membership: null,
  members: [],
  messages: [],
  hasOlder: false,
  tail: null,
  loadingOlder: false,
  olderLoadFailed: false,
  state: 'loading',
  hasCaughtUp: false,
};

/** One account's view of one room, whatever surface fills it. */
export interface RoomConversation extends ScreenModel<RoomConversationState> {
  /** Runs by itself at the start; a screen calls it to try again. Never fails. */
  loadInitial(): Promise<void>;
  loadOlderMessages(): Promise<void>;
  /** Gives the message once the service has it, also if the conversation was closed meanwhile. */
  sendMessage(body: RoomMessageDraft): Promise<RoomMessage>;
  /** Asks the service for a message whose answer was lost. Fails where that can't be said. */
  hasSent(trace: RoomMessageTrace): Promise<boolean>;
  /**
   * Whether the person sees the newest messages now: only then are they reported as read. And whether
   * they have gone up in the list, which then keeps what it shows.
   */
  setActive(active: boolean, isReadingOlder?: boolean): void;
  /** It is open, and its account is signed in. */
  isCurrent(): boolean;
}
