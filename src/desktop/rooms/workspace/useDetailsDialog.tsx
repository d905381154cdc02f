import { type ReactNode, useState } from 'react';
import { DesktopRoomAgentDetailsDialog } from '@/desktop/rooms/agents/DesktopRoomAgentDetailsDialog';
import { DesktopRoomDetailsDialog } from '@/desktop/rooms/management/DesktopRoomDetailsDialog';
import type { RoomWorkspaceAgent } from '@/rooms/workspace/roomWorkspacePages';

interface DetailsDialog {
  /** Opens the details of the agent, or for null those of the room. */
  open(agent: RoomWorkspaceAgent | null): void;
  dialog: ReactNode;
}

/** The details of a room, or of one of the person's agents in it. They close if the agent leaves the room. */
export function useDetailsDialog(
  roomId: string,
  agents: readonly RoomWorkspaceAgent[],
): DetailsDialog {
  const [subject, setSubject] = useState<'room' | { agentIdentityId: string } | null>(null);
  const open = (agent: RoomWorkspaceAgent | null) => setSubject(agent ?? 'room');
  const close = () => setSubject(null);

  if (subject === 'room') {
    return { open, dialog: <DesktopRoomDetailsDialog roomId={roomId} onClose={close} /> };
  }
  const identity = subject?.agentIdentityId;
  if (!identity) return { open, dialog: null };
  const isInRoom = agents.some(
    ({ agentIdentityId, isRemoved }) => agentIdentityId === identity && !isRemoved,
  );
  if (!isInRoom) close();
  return {
    open,
    dialog: (
      <DesktopRoomAgentDetailsDialog roomId={roomId} agentIdentityId={identity} onClose={close} />
    ),
  };
}
