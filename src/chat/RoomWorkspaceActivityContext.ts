import { createContext } from 'react';

/** False around a chat that a room's workspace holds on a page that is not the visible one. */
export const RoomWorkspaceActivityContext = createContext(true);
