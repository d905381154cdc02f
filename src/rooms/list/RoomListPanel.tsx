/*
 * Chooses between three views of the list's model: the status of the loading, the empty state, or
 * the rows. The list counts as empty only after the service has answered, so that new users don't
 * see "no rooms" while loading or after a failure. Each component reads just its own part of the
 * model's state, and actions go back to the model. The dialog lies beside these views, so it stays
 * open when the view behind it changes.
 */
import { memo, type ReactNode, useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import { RoomCreateModal } from '@/rooms/create/RoomCreateModal';
import { RecordList } from '@/ui/list/RecordList';
import { UnknownList } from '@/ui/status/UnknownList';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { NoRooms } from './NoRooms';
import { RoomListRow, RoomPendingRequestRow } from './RoomListRow';
import type { RoomList } from './roomList';

interface Props {
  list: RoomList;
  /** Shown at the end of the empty state. */
  emptyAccessory?: ReactNode;
}

/** The rooms, the user's pending requests to join, and the dialog that creates a room. */
export function RoomListPanel({ list, emptyAccessory }: Props) {
  const { t } = useTranslation();
  const answer = useModelState(list, (state) => state.answer);
  const creating = useModelState(list, (state) => state.creating);
  // A pending request alone is enough to show the list. For example, no rooms and one request give
  // false. As a boolean, the value stays the same while further rooms arrive.
  const isEmpty = useModelState(list, (state) => !state.roomIds[0] && !state.pendingRequests[0]);
  return (
    <>
      {isEmpty && answer !== 'answered' ? (
        <UnknownList answer={answer} failure={t('spaces_load_failed')} />
      ) : isEmpty ? (
        <NoRooms onCreate={() => list.setCreating(true)}>{emptyAccessory}</NoRooms>
      ) : (
        <Rooms list={list} />
      )}
      {creating && (
        <RoomCreateModal onClose={() => list.setCreating(false)} onCreated={list.handleCreated} />
      )}
    </>
  );
}

function Rooms({ list }: { list: RoomList }) {
  const roomIds = useModelState(list, (state) => state.roomIds);
  // Passes on only the id, and stays the same function as long as `list` does. So a change of one
  // room doesn't give the list a new renderer.
  const renderRow = useCallback(
    ({ item }: { item: string }) => <ListedRoom list={list} listedRoomId={item} />,
    [list],
  );
  return (
    <RecordList
      data={roomIds}
      keyExtractor={String}
      renderItem={renderRow}
      ListHeaderComponent={<PendingRequests list={list} />}
      testID="room-list"
    />
  );
}

/**
 * With the same `list` and id, a row is not drawn again when the order of the ids changes. Changes
 * of the room itself still arrive, because the row subscribes to them.
 */
const ListedRoom = memo(DrawnRoom);

function DrawnRoom({ list, listedRoomId }: { list: RoomList; listedRoomId: string }) {
  // The map may have no room for a listed id. Then the row draws nothing.
  const room = useModelState(list, (state) => state.rooms.get(listedRoomId));
  if (!room) return null;
  return (
    <RoomListRow
      room={room}
      accountId={list.accountId}
      onPress={() => list.openRoom(room.id)}
      onTogglePin={() => list.togglePin(room)}
      onDelete={() => list.removeRoom(room)}
    />
  );
}

function PendingRequests({ list }: { list: RoomList }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const requests = useModelState(list, (state) => state.pendingRequests);
  // Without this, the title and the thick border would stand above the rooms even if there are no
  // requests.
  if (requests.length === 0) return null;
  return (
    <View style={styles.pending}>
      <Text role="heading" step="metadata" tone="muted" style={styles.title}>
        {t('spaces_pending_requests_title')}
      </Text>
      {requests.map((request) => (
        <RoomPendingRequestRow key={request.id} request={request} />
      ))}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  pending: { borderBottomWidth: 8, borderBottomColor: colors.surface },
  title: { paddingHorizontal: 16, paddingTop: 12, fontWeight: '500' },
}));
