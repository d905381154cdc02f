import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { resolveDesktopRoomListPreview } from '@/desktop/rooms/list/resolveDesktopRoomListPreview';
import type { DesktopRoomList } from '@/desktop/rooms/list/useDesktopRoomListModel';
import type { RoomSummary } from '@/model/room/room';
import { RoomListRow } from '@/rooms/list/RoomListRow';
import { confirmRoomChange, recordDeletionOf } from '@/rooms/roomConfirmations';
import { canRenameListedRoom } from '@/rooms/roomPermissions';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { DesktopContextMenu } from '@/ui/desktop/menu/DesktopContextMenu';
import { useDesktopContextMenu } from '@/ui/desktop/menu/useDesktopContextMenu';

interface Props {
  room: RoomSummary;
  rooms: Pick<DesktopRoomList, 'accountId' | 'togglePin' | 'removeRoom'>;
  active: boolean;
  separated: boolean;
  onPress(): void;
  onShow(dialog: 'details' | 'rename'): void;
}

export function SidebarRoomItem({ room, rooms, active, separated, onPress, onShow }: Props) {
  const { t } = useTranslation();
  const menu = useDesktopContextMenu();
  const togglePin = () => void rooms.togglePin(room);
  const remove = () => void rooms.removeRoom(room);
  return (
    <View style={styles.row}>
      <RoomListRow
        compact
        room={room}
        accountId={rooms.accountId}
        active={active}
        compactSeparator={separated}
        previewResolver={resolveDesktopRoomListPreview}
        menuBindings={menu.bindings}
        onPress={onPress}
        onTogglePin={togglePin}
        onDelete={remove}
      />
      <DesktopContextMenu
        menu={menu}
        actions={[
          { label: t(room.pinnedAt ? 'spaces_unpin' : 'spaces_pin'), onSelect: togglePin },
          ...(canRenameListedRoom(room)
            ? [{ label: t('rename_session'), onSelect: () => onShow('rename') }]
            : []),
          { label: t('spaces_details_accessibility'), onSelect: () => onShow('details') },
          {
            label: t('spaces_remove_archived_room'),
            destructive: true,
            onSelect: async () => (await confirmRoomChange(recordDeletionOf(room))) && remove(),
          },
        ]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    marginHorizontal: 8,
    borderRadius: desktopControlMetrics.radiusSmall,
    overflow: 'hidden',
  },
});
