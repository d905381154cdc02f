import * as read from '@/model/read/fields';
import { readJoinPolicy, readLimits } from '@/model/read/readRoom';
import type {
  RoomBrowserAuthorization,
  RoomInvitation,
  RoomNotificationPreferences,
  RoomPatch,
} from '@/model/room/room';

export const readRoomPatch = read.record<Pick<RoomPatch, 'name' | 'joinPolicy' | 'limits'>>({
  name: read.nonEmptyText,
  joinPolicy: readJoinPolicy,
  limits: readLimits,
});

export const readNotificationPreferences = read.recordOrEmpty<RoomNotificationPreferences>({
  muteRegularNotifications: read.orElse(read.flag, false),
  muteMentionNotifications: read.orElse(read.flag, false),
});

export const readInviteLink = read.record<RoomInvitation>({
  id: read.textOrEmpty,
  status: () => 'active',
  expiresAt: read.orNull(read.time),
  url: read.textOrEmpty,
  version: read.orElse(read.count, 0),
});

export const readBrowserAuthorization = read.record<RoomBrowserAuthorization>({
  id: read.id,
  roomId: read.id,
  expiresAt: read.timeOrEmpty,
});
