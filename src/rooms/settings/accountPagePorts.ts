import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { tell } from '@/ui/status/tell';

/** The `RoomPagePorts` of the account that is signed in now. */
export const accountPagePorts = () => ({
  ...roomAccountClient,
  isCurrent: whileSameAccount(),
  tell,
});
