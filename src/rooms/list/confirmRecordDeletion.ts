import { i18n } from '@/i18n/setup';
import type { Room } from '@/model/room/room';
import { confirm } from '@/platform/dialogs';
import { isRoomReadOnly } from '@/rooms/roomStanding';

/** Asks before a room's record is deleted, and says whether the room will stay. */
export const confirmRecordDeletion = (room: Pick<Room, 'name' | 'status' | 'membershipStatus'>) =>
  confirm({
    title: i18n.t('spaces_remove_archived_room_title', { name: room.name }),
    message: i18n.t(
      isRoomReadOnly(room)
        ? 'spaces_remove_archived_room_confirm'
        : 'spaces_delete_active_record_confirm',
    ),
    confirmLabel: i18n.t('spaces_remove_archived_room'),
    cancelLabel: i18n.t('cancel'),
    destructive: true,
  });
