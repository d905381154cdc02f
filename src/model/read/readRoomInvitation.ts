import * as read from '@/model/read/fields';
import { readJoinPolicy } from '@/model/read/readRoom';
import type {
  InvitedRoom,
  RoomInvitationExchange,
  RoomInvitationJoinResult,
} from '@/model/room/roomInvitation';

const readInvitedRoom = read.record<InvitedRoom>({
  id: read.id,
  name: read.textOrEmpty,
  description: read.textOrEmpty,
  joinPolicy: read.orElse(readJoinPolicy, 'closed'),
});

export const readRoomInvitationExchange = read.record<RoomInvitationExchange>({
  entryState: read.orElse(read.oneOf('joined', 'pending_approval'), 'can_join'),
  roomId: read.nonEmptyText,
  joinHandle: read.nonEmptyText,
  invite: read.record<{ room: InvitedRoom }>({ room: read.needed(readInvitedRoom) }),
});

export const readRoomInvitationJoinResult = read.record<RoomInvitationJoinResult>({
  outcome: read.orElse(read.oneOf('joined'), 'pending_approval'),
  roomId: read.id,
  joinRequestId: read.nonEmptyText,
});
