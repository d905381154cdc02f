/*
 * Picks the dialog for the current kind and connects it to the room's management. The parent holds
 * which dialog is shown, and passing null to setDialog closes it. A confirmed change runs through
 * applyConfirmed, a rename through management.rename, and their failures are read from the
 * management state.
 */
import type { Dispatch, SetStateAction } from 'react';
import { DesktopRoomAgentDetailsDialog } from '@/desktop/rooms/agents/DesktopRoomAgentDetailsDialog';
import { changeFailureIn, type RoomManagementState } from '@/desktop/rooms/management/managedRoom';
import type { RoomManagement } from '@/desktop/rooms/management/roomManagement';
import { DesktopRoomRename } from '@/desktop/rooms/management/useDesktopRoomRename';
import type { RoomMember } from '@/model/room/room';
import { applyConfirmed, type DesktopRoomConfirmAction, leavesRoom } from './confirmation';
import { DesktopRoomConfirmDialog } from './DesktopRoomConfirmDialog';
import { DesktopRoomMemberDetailDialog } from './DesktopRoomMemberDetailDialog';

export type ShownDialog =
  | { kind: 'confirm'; action: DesktopRoomConfirmAction }
  | { kind: 'rename' }
  | { kind: 'member'; member: RoomMember }
  | { kind: 'agent'; agentIdentityId: string };

interface Props {
  state: RoomManagementState;
  management: RoomManagement;
  roomId: string;
  dialog: ShownDialog;
  setDialog: Dispatch<SetStateAction<ShownDialog | null>>;
  onExitRoom(): void;
  onClose?(): void;
}

/** The dialogs above a page of the room's management. */
export function ManagementDialog({ dialog, setDialog, state, management, ...props }: Props) {
  const close = () => setDialog(null);
  switch (dialog.kind) {
    case 'confirm': {
      const { action } = dialog;
      // changeFailureIn returns null for "unavailable", so that case gets its own text here. A
      // failed load shows no error, because it is not a failure of the change.
      return (
        <DesktopRoomConfirmDialog
          action={action}
          busy={!!state.busy}
          failure={state.failure === 'unavailable' ? 'failure_forbidden' : changeFailureIn(state)}
          onCancel={close}
          onConfirm={async () => {
            // On "retry" the dialog stays open, either with the failure or because a change is
            // still running.
            const outcome = await applyConfirmed(management, action);
            // The person may have closed this dialog, and opened another one.
            if (outcome !== 'retry') setDialog((shown) => (shown === dialog ? null : shown));
            // Independent of the check above: the room's pages close even if this dialog was
            // dismissed during the change. A finished "leave" exits the room, a finished "remove"
            // does not.
            if (outcome === 'done' && leavesRoom(action)) props.onExitRoom();
          }}
        />
      );
    }
    case 'rename':
      return (
        <DesktopRoomRename
          roomId={props.roomId}
          currentName={state.room?.name ?? ''}
          save={async (name) => {
            if (await management.rename(name)) return null;
            // The state is fetched anew, because the one from the props dates from before the
            // change. Only an unconfirmed result keeps its own text; "failure_forbidden", for
            // example, becomes "spaces_rename_failed".
            const failure = changeFailureIn(management.getState());
            return failure === 'failure_unconfirmed' ? failure : 'spaces_rename_failed';
          }}
          onClose={close}
        />
      );
    case 'member':
      return (
        <DesktopRoomMemberDetailDialog
          member={dialog.member}
          members={state.members}
          onClose={close}
        />
      );
    case 'agent':
      return (
        <DesktopRoomAgentDetailsDialog
          roomId={props.roomId}
          agentIdentityId={dialog.agentIdentityId}
          onLeave={props.onClose}
          onClose={() => {
            close();
            // The agent may have another work mode now, or have left the room.
            void management.reload();
          }}
        />
      );
  }
}
