import { createContext } from 'react';

/** False for a chat in a room's workspace while another page of the workspace is visible. */
export const RoomWorkspaceActivityContext = createContext(true);
