import type { Room, RoomMember, RoomMessage, RoomMessageDraft } from '@/model/room/room';
import type { RoomMembership } from '@/model/room/roomMembership';
import type { ScreenModel } from '@/model/screen/screenModel';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import type { ShownMessages } from './roomTail';

export type RoomLoadPhase = 'loading' | 'ready' | 'forbidden' | 'failed';

export interface RoomConversationState extends ShownMessages {
  room: Room | null;
  /** Null while unknown. */
  membership: RoomMembership | null;
  members: RoomMember[];
  loadingOlder: boolean;
  olderLoadFailed: boolean;
  state: RoomLoadPhase;
  /**
   * Whether all messages are loaded that were sent before the room was opened. Messages added later
   * are announced as new.
   */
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

/** One account's view of one room, on phone and desktop. */
export interface RoomConversation extends ScreenModel<RoomConversationState> {
  /** Loads the room. Screens call this for a retry after a failure. Never rejects. */
  loadInitial(): Promise<void>;
  loadOlderMessages(): Promise<void>;
  /**
   * Returns everybody who may be in the room. Waits until the service has sent the members once since the room was
   * opened, because the stored ones may lack somebody who has joined while the app was closed.
   */
  currentMembers(): Promise<readonly RoomMember[]>;
  /** Resolves once the service has the message, even if the conversation was closed meanwhile. */
  sendMessage(body: RoomMessageDraft): Promise<RoomMessage>;
  /**
   * Asks whether the service has a message for which no answer arrived. Rejects if the service
   * can't be asked.
   */
  hasSent(trace: RoomMessageTrace): Promise<boolean>;
  /**
   * `active`: whether the person sees the newest messages, so that they can be reported as read.
   * `isReadingOlder`: whether the person has scrolled up. Meanwhile, the list must not jump to new
   * messages.
   */
  setActive(active: boolean, isReadingOlder?: boolean): void;
  /** Whether the conversation is open and its account is signed in. */
  isCurrent(): boolean;
}
