import { createContext } from 'react';
import type { RoomActivationMode } from '@/model/room/room';

/** The agent whose work mode can be changed in its chat. */
export interface RoomAgentModeTarget {
  roomId: string;
  /** May be empty. */
  roomName: string;
  agentIdentityId: string;
  /** The agent's session in the room. */
  sessionId: string;
  activationMode?: RoomActivationMode;
}

/** Tells a chat inside a room's workspace which agent of the room it belongs to. */
export const RoomAgentModeContext = createContext<RoomAgentModeTarget | null>(null);
