import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { RoomSummary } from '@/model/room';
import { confirmRecordDeletion } from '@/rooms/list/confirmRecordDeletion';
import { RoomListRow } from '@/rooms/list/RoomListRow';
import { DesktopContextMenu } from '@/ui/desktop/DesktopContextMenu';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { useDesktopContextMenu } from '@/ui/desktop/useDesktopContextMenu';
import type { SidebarRooms } from './useSidebarRooms';

interface Props {
  room: RoomSummary;
  rooms: Pick<SidebarRooms, 'accountId' | 'togglePin' | 'removeRoom'>;
  active: boolean;
  separated: boolean;
  onPress(): void;
}

export function SidebarRoomItem({ room, rooms, active, separated, onPress }: Props) {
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
        menuBindings={menu.bindings}
        onPress={onPress}
        onTogglePin={togglePin}
        onDelete={remove}
      />
      <DesktopContextMenu
        menu={menu}
        actions={[
          { label: t(room.pinnedAt ? 'spaces_unpin' : 'spaces_pin'), onSelect: togglePin },
          {
            label: t('spaces_remove_archived_room'),
            destructive: true,
            onSelect: async () => (await confirmRecordDeletion(room)) && remove(),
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
