/*
 * Connects the room creation steps to the signed-in account: the user returned by the name update
 * is stored before the room is created.
 */
import type { RoomListItem } from '@/model/room/room';
import { replaceUser } from '@/service/sign-in/storedSession';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import type { RoomCreationCalls } from './completeRoomCreation';

export const accountRoomCreationCalls: RoomCreationCalls<RoomListItem> = {
  updateProfile: roomAccountClient.updateCurrentUserName,
  persistProfile: replaceUser,
  createRoom: roomAccountClient.createRoom,
};
