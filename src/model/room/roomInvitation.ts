import type { RoomJoinPolicy } from '@/model/room/room';

/** What a person sees of a room before they join. */
export interface InvitedRoom {
  id: string;
  name: string;
  description: string;
  joinPolicy: RoomJoinPolicy;
}

/**
 * The service's answer to the token of an invitation: whether the person can join, is already a member, or
 * waits for approval.
 */
export interface RoomInvitationExchange {
  entryState: 'can_join' | 'joined' | 'pending_approval';
  /** Present if `entryState` is "joined" or "pending_approval". */
  roomId?: string;
  /** Present if `entryState` is "can_join", like `invite`. With this handle, the person can join once. */
  joinHandle?: string;
  invite?: { room: InvitedRoom };
}

export interface RoomInvitationJoinResult {
  outcome: 'joined' | 'pending_approval';
  roomId: string;
  joinRequestId?: string;
}
