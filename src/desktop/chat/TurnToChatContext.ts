import { createContext } from 'react';

/**
 * Grows each time the person selects the chat inside this context, which then gets the cursor. Null if the
 * chat must not take the cursor, because the person writes in the conversation beside it.
 */
export const TurnToChatContext = createContext<number | null>(0);
