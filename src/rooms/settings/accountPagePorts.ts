import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { patientRoomClient } from '@/sync/account/clients/patientRoomClient';
import { tell } from '@/ui/status/tell';

/** The `RoomPagePorts` for the account that is signed in now. */
export const accountPagePorts = () => ({
  ...patientRoomClient(),
  isCurrent: whileSameAccount(),
  tell,
});
