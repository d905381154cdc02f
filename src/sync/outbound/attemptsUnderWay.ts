/**
 * The ids of the messages that are being sent right now. The code that sends a message also finds out whether
 * the machine has received it. Meanwhile no other code may send the message or ask the machine about it.
 */
export const attemptsUnderWay = new Set<string>();
