import type { RoomJoinPolicy } from '@/model/room/room';

/** What a person sees of a room before they are a member. */
export interface InvitedRoom {
  id: string;
  name: string;
  description: string;
  joinPolicy: RoomJoinPolicy;
}

/**
 * The service's answer to the token of an invitation: whether the person can join, has joined or has
 * applied.
 */
export interface RoomInvitationExchange {
  entryState: 'can_join' | 'joined' | 'pending_approval';
  /** Comes with "joined" and "pending_approval". */
  roomId?: string;
  /** Comes with "can_join", like `invite`. Allows one join. */
  joinHandle?: string;
  invite?: { room: InvitedRoom };
}

export interface RoomInvitationJoinResult {
  outcome: 'joined' | 'pending_approval';
  roomId: string;
  joinRequestId?: string;
}
