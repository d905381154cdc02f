/**
 * The ids of the messages that a sender is taking to their machine right now. It finds out by itself
 * what became of them: nobody else sends them again or asks about them meanwhile.
 */
export const attemptsUnderWay = new Set<string>();
