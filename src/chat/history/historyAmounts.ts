/** How much of a conversation is read when it opens, and at each step up: in turns. */
export const FIRST_TURNS = 30;
export const OLDER_TURNS = 20;

/** A desktop's wide window shows more at once than a turn, so each turn stands for so many messages. */
export const DESKTOP_MESSAGES_A_TURN = 10;
