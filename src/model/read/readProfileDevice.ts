import type { ProfileDevice } from '@/model/account/profileDevice';
import * as read from '@/model/read/fields';

export const readProfileDevice = read.record<ProfileDevice>({
  id: read.id,
  platform: read.textOrEmpty,
  name: read.textOrEmpty,
  current: read.orElse(read.flag, false),
  lastActiveAt: read.timeOrEmpty,
});
