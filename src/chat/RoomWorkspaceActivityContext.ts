import { createContext } from 'react';

/** False for a chat on a page of a room's workspace that is not the visible page. */
export const RoomWorkspaceActivityContext = createContext(true);
