import { whileSameAccount } from '@/service/whileSameAccount';
import { roomAccountClient } from '@/sync/account/roomAccountClient';
import { tell } from '@/ui/tell';

/** The `RoomPagePorts` of the account that is signed in now. */
export const accountPagePorts = () => ({
  ...roomAccountClient,
  isCurrent: whileSameAccount(),
  tell,
});
