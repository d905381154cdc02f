import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import type { Room, RoomPatch } from '@/model/room/room';
import { roomApprovalCounts } from '@/rooms/approvals/roomApprovalCounts';
import { confirmRoomChange } from '@/rooms/roomConfirmations';
import { resolveRoomLimits } from '@/rooms/roomLimits';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { LoadState } from '@/ui/status/LoadState';
import { useSettled } from '@/ui/time/useSettled';
import { useModel } from '@/ui/useModel';
import { accountPagePorts } from './accountPagePorts';
import { AgentLimitRow, JoinPolicyRow, JoinRequestRow } from './RoomAdminRows';
import { createRoomAdministration } from './roomAdministration';

interface Props {
  room: Room;
  currentUserId: string;
  onRoomUpdated(patch: RoomPatch): void;
  onDissolved(): void;
  reloadRoom(): void;
}

/** The page on which a room's owner manages the room. */
export function RoomAdminPanel(props: Props) {
  const { room, currentUserId, onRoomUpdated, onDissolved, reloadRoom } = props;
  const { t } = useTranslation();
  const roomId = room.id;
  const [{ requests, loading, running, failure, pickedPolicy }, administration] = useModel(
    () =>
      createRoomAdministration(roomId, {
        ...accountPagePorts(),
        onCounted: (count) => roomApprovalCounts.set(currentUserId, roomId, count),
        onRoomUpdated,
        onDissolved,
        reloadRoom,
      }),
    [roomId, currentUserId, onRoomUpdated, onDissolved, reloadRoom],
  );
  // After an answer, the next request moves up. The second half of a double tap must not answer that one too.
  const isSettled = useSettled(requests.map(({ id }) => id).join());
  // If the answer to "dissolve" is lost, the page closes when the reloaded room turns out to be
  // dissolved.
  useEffect(() => {
    if (room.status !== 'active') onDissolved();
  }, [room.status, onDissolved]);
  if (loading) return <LoadState state="loading" />;

  function retry() {
    reloadRoom();
    void administration.load();
  }
  const dissolve = () =>
    administration.dissolve((openWork) =>
      confirmRoomChange({ kind: 'dissolve', roomName: room.name, openWork }),
    );
  const disabled = running !== null;
  return (
    <>
      {failure && (
        <LoadState
          compact
          state="failed"
          text={t(failure)}
          onRetry={failure === 'spaces_manage_load_failed' ? retry : undefined}
          testID="room-admin-error"
        />
      )}
      <Section>
        <JoinPolicyRow
          value={pickedPolicy ?? room.joinPolicy}
          disabled={disabled}
          onChange={(joinPolicy) => administration.change({ joinPolicy })}
        />
        <AgentLimitRow
          value={resolveRoomLimits(room).maxAgentsPerMember}
          disabled={disabled}
          onChange={(maxAgentsPerMember) => administration.change({ maxAgentsPerMember })}
        />
      </Section>
      {requests.length > 0 && (
        <Section title={t('spaces_pending_requests')}>
          {requests.map((request) => (
            <JoinRequestRow
              key={request.id}
              request={request}
              disabled={disabled || !isSettled}
              onReview={(decision) => administration.review(request, decision)}
            />
          ))}
        </Section>
      )}
      <Section>
        <Row
          destructive
          title={t('spaces_dissolve_room')}
          busy={running === 'dissolve'}
          disabled={disabled}
          onPress={dissolve}
          testID="room-dissolve"
        />
      </Section>
    </>
  );
}
