import { createContext } from 'react';

/**
 * Which time it is that the person turns to the chat below. It gets the cursor each time. Null around a
 * chat that stands beside the conversation in which they want to write.
 */
export const TurnToChatContext = createContext<number | null>(0);
