import { replaceUser } from '@/service/storedSession';
import { roomAccountClient } from '@/sync/account/roomAccountClient';

export const accountRoomCreationCalls = {
  updateProfile: roomAccountClient.updateCurrentUserName,
  persistProfile: replaceUser,
  createRoom: roomAccountClient.createRoom,
};
