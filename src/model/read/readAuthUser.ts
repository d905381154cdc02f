import type { AuthUser } from '@/model/account/authUser';
import * as read from '@/model/read/fields';
import { readAvatar } from '@/model/read/readAvatar';

export const readAuthUser = read.record<AuthUser>({
  id: read.id,
  name: read.textOrEmpty,
  phone: read.text,
  email: read.text,
  avatar: read.nullable(readAvatar),
  nameSetupRequired: read.flag,
});

/** The service's answer to a completed sign-in, whichever way the person chose. */
export interface SignIn {
  token: string;
  refreshToken: string;
  user: AuthUser;
}

export const readSignIn = read.record<SignIn>({
  token: read.needed(read.nonEmptyText),
  refreshToken: read.needed(read.nonEmptyText),
  user: read.needed(readAuthUser),
});
