/**
 * The ids of the messages that are being sent right now. Their sender finds out by itself whether the
 * machine has them, so nothing else sends them or asks about them meanwhile.
 */
export const attemptsUnderWay = new Set<string>();
