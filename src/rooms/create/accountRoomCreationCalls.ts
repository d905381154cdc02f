import { replaceUser } from '@/service/sign-in/storedSession';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

export const accountRoomCreationCalls = {
  updateProfile: roomAccountClient.updateCurrentUserName,
  persistProfile: replaceUser,
  createRoom: roomAccountClient.createRoom,
};
