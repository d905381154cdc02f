import type { db } from '@/storage/database/db';
import type { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

/** Whose rooms are replicated, from where and to where. */
export interface RoomReplicaContext {
  accountId: string;
  api: Pick<
    typeof roomAccountClient,
    'listRooms' | 'listMyJoinRequests' | 'listMessages' | 'updateReadState'
  >;
  store: Pick<
    typeof db,
    | 'getRoomSummaries'
    | 'replaceRoomSummaries'
    | 'changeRoomSummary'
    | 'removeRoom'
    | 'applyRoomHistoryFloor'
    | 'pruneRoomMessagesBefore'
    | 'getRoomSyncState'
    | 'saveRoomProgress'
    | 'getRoomJoinRequests'
    | 'replaceRoomJoinRequests'
  >;
}
