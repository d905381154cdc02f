import { useState } from 'react';
import { desktopShellWindowState } from '@/desktop/shell/windowState/windowState';
import type { Room } from '@/model/room';
import { RoomAgentPage } from '@/rooms/workspace/RoomAgentPage';
import type { RoomWorkspaceAgent } from '@/rooms/workspace/roomWorkspacePages';

interface Props {
  accountId: string;
  room: Room;
  agent: RoomWorkspaceAgent;
  presented: boolean;
}

/** The private chat with one agent, which opens where it was left. Keyed by the agent's session. */
export function DesktopRoomAgentPane({ accountId, ...page }: Props) {
  const target = { kind: 'session', id: page.agent.sessionId } as const;
  const [left] = useState(() => desktopShellWindowState.getReadingPosition(accountId, target));
  return (
    <RoomAgentPage
      {...page}
      workspaceInitialScrollPosition={left}
      onWorkspaceScrollPositionChange={(position) =>
        desktopShellWindowState.setReadingPosition(accountId, target, position)
      }
    />
  );
}
