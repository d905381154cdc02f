import { createContext } from 'react';

/**
 * Grows each time that the person turns to the chat below, which then gets the cursor. Null around a chat
 * that stands beside the conversation in which they want to write.
 */
export const TurnToChatContext = createContext<number | null>(0);
