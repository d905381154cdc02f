import { createContext } from 'react';

/**
 * How often the person has selected the chat. Whenever this number grows, the chat gets the cursor. Null
 * while the person writes in the conversation beside the chat, because the cursor must stay there.
 */
export const SelectionCountContext = createContext<number | null>(0);
