import type { ProfileAvatar } from '@/model/account/authUser';
import * as read from '@/model/read/fields';

export const readAvatar = read.record<ProfileAvatar>({
  smallUrl: read.needed(read.text),
  mediumUrl: read.needed(read.text),
  version: (value) => read.text(value) ?? read.number(value),
});
