/** How many turns are read when a conversation opens, and whenever the reader comes near its top. */
export const FIRST_TURNS = 30;
export const OLDER_TURNS = 20;

/** The desktop reads a number of messages and not of turns: this many for each turn above. */
export const DESKTOP_MESSAGES_A_TURN = 10;
