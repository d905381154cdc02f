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
