/** How many turns are read when a conversation opens, and whenever the reader comes near its top. */
export const FIRST_TURNS = 30;
export const OLDER_TURNS = 20;

/** The desktop counts messages and not turns. It reads this many messages for each of the turns above. */
export const DESKTOP_MESSAGES_A_TURN = 10;
