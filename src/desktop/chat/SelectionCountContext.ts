import { createContext } from 'react';

/**
 * How often the person has selected the chat inside this context. When this number grows, the chat gets the
 * cursor. Null if the chat must not take the cursor, because the person writes in the conversation beside it.
 */
export const SelectionCountContext = createContext<number | null>(0);
