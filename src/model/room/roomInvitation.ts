import type { RoomJoinPolicy } from '@/model/room/room';

/** What somebody who is not yet a member learns of a room. */
export interface InvitedRoom {
  id: string;
  name: string;
  description: string;
  joinPolicy: RoomJoinPolicy;
}

/** What the token of an invitation is good for. */
export interface RoomInvitationExchange {
  entryState: 'can_join' | 'joined' | 'pending_approval';
  /** With "joined" and "pending_approval". */
  roomId?: string;
  /** With "can_join", as the invitation is. Allows one join. */
  joinHandle?: string;
  invite?: { room: InvitedRoom };
}

export interface RoomInvitationJoinResult {
  outcome: 'joined' | 'pending_approval';
  roomId: string;
  joinRequestId?: string;
}
