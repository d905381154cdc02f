/** How many turns are read when a conversation opens, and whenever the reader comes near its top. */
export const FIRST_TURNS = 30;
export const OLDER_TURNS = 20;

/** A desktop window shows more than one turn at once. It reads this many messages in place of a turn. */
export const DESKTOP_MESSAGES_A_TURN = 10;
