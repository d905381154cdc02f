import { createContext } from 'react';
import type { RoomActivationMode } from '@/model/room/room';

/** What the picker of the work mode is pointed at. */
export interface RoomAgentModeTarget {
  roomId: string;
  /** May be empty. */
  roomName: string;
  agentIdentityId: string;
  /** The agent's session in the room. */
  sessionId: string;
  activationMode?: RoomActivationMode;
}

/** A room's workspace tells the chat on one of its pages which agent of the room it shows. */
export const RoomAgentModeContext = createContext<RoomAgentModeTarget | null>(null);
