import { DesktopRoomAgentDetailsDialog } from '@/desktop/rooms/agents/DesktopRoomAgentDetailsDialog';
import type {
  RoomManagement,
  RoomManagementState,
} from '@/desktop/rooms/management/roomManagement';
import type { RoomMember } from '@/model/room/room';
import { type DesktopRoomConfirmAction, endsPresence, settle } from './confirmation';
import { DesktopRoomConfirmDialog } from './DesktopRoomConfirmDialog';
import { DesktopRoomMemberDetailDialog } from './DesktopRoomMemberDetailDialog';
import { DesktopRoomRenameDialog } from './DesktopRoomRenameDialog';

export type ShownDialog =
  | { kind: 'confirm'; action: DesktopRoomConfirmAction }
  | { kind: 'rename'; name: string }
  | { kind: 'member'; member: RoomMember }
  | { kind: 'agent'; agentIdentityId: string };

interface Props {
  state: RoomManagementState;
  management: RoomManagement;
  roomId: string;
  dialog: ShownDialog;
  setDialog(dialog: ShownDialog | null): void;
  onExitRoom(): void;
  onClose?(): void;
}

/** What lies above a page of the management. */
export function ManagementDialog({ dialog, setDialog, state, management, ...props }: Props) {
  const close = () => setDialog(null);
  const busy = !!state.busy;
  // That the room could not be read again says nothing of what is asked here.
  const failed = !!state.failure && state.failure !== 'load';
  switch (dialog.kind) {
    case 'confirm': {
      const { action } = dialog;
      return (
        <DesktopRoomConfirmDialog
          {...{ action, busy, failed }}
          onCancel={close}
          onConfirm={async () => {
            const outcome = await settle(management, action);
            if (outcome !== 'open') close();
            if (outcome === 'done' && endsPresence(action)) props.onExitRoom();
          }}
        />
      );
    }
    case 'rename':
      return (
        <DesktopRoomRenameDialog
          {...{ busy, failed }}
          value={dialog.name}
          onChange={(name) => setDialog({ kind: 'rename', name })}
          onCancel={close}
          onConfirm={async () => {
            if (await management.rename(dialog.name)) close();
          }}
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
            // Its work mode may be another, or it may be gone.
            void management.reload();
          }}
        />
      );
  }
}
