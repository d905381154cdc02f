/*
 * Connects the invitation model of one room with the page that shows its link. The model's state
 * goes down to `RoomShareContent`, and the owner's rows call the model after a confirmation.
 * Closing is reported through `onInviteClosed`, whose patch the parent has to apply to the room.
 */
import { useTranslation } from 'react-i18next';
import type { Room, RoomPatch } from '@/model/room/room';
import { confirmRoomChange } from '@/rooms/roomConfirmations';
import { roomAddress } from '@/rooms/roomNavigation';
import { accountPagePorts } from '@/rooms/settings/accountPagePorts';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { useModel } from '@/ui/useModel';
import { RoomShareContent } from './RoomShareContent';
import { createRoomInvite } from './roomInvite';

interface Props {
  room: Pick<Room, 'id' | 'name' | 'joinPolicy'>;
  /**
   * Without it the rows to reset and close are left out.
   */
  canManageInvite?: boolean;
  onInviteClosed(patch: RoomPatch): void;
  reloadRoom(): void;
}

/**
 * The first word of each pair is also the name of the model's method, the value of `running` and a
 * part of other keys: "reset" gives `invite.reset`, "reset-invite" and "room-invite-reset".
 * Renaming one means renaming all.
 */
const OWNER_ACTIONS = [
  ['reset', 'spaces_invite_reset'],
  ['close', 'spaces_invitation_close'],
] as const;

/** The page on which a member shares the room. The owner can also reset or close the invitation. */
export function RoomInvitePanel({ room, canManageInvite, onInviteClosed, reloadRoom }: Props) {
  const { t } = useTranslation();
  const { id, joinPolicy } = room;
  // The model decides at its creation whether the room has a link, so the join policy belongs to
  // the dependencies. The callbacks should keep their identity between renders.
  const [{ invitation, loading, running }, invite] = useModel(
    () =>
      createRoomInvite(id, joinPolicy, {
        ...accountPagePorts(),
        onClosed: onInviteClosed,
        reloadRoom,
      }),
    [id, joinPolicy, onInviteClosed, reloadRoom],
  );
  return (
    <>
      <RoomShareContent
        roomName={room.name}
        roomUrl={roomAddress(id)}
        inviteUrl={invitation?.url ?? ''}
        joinPolicy={joinPolicy}
        // During a reset, the known link may stop working at any moment.
        loading={loading || running === 'reset'}
        onRetry={() => {
          // The room is read again too, since its join policy may have changed and decides which
          // link is shared.
          reloadRoom();
          void invite.load();
        }}
      />
      {canManageInvite && invitation && (
        <Section>
          {OWNER_ACTIONS.map(([action, key]) => (
            <Row
              key={action}
              destructive
              title={t(key)}
              busy={running === action}
              disabled={running !== null}
              onPress={async () =>
                (await confirmRoomChange({ kind: `${action}-invite`, roomName: room.name })) &&
                invite[action]()
              }
              testID={`room-invite-${action}`}
            />
          ))}
        </Section>
      )}
    </>
  );
}
