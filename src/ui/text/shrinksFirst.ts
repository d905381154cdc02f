/**
 * The `flexShrink` of a text that is cut before the text beside it. With a much smaller number, the other text
 * would lose a fraction of a point too, and a browser would then cut several letters from it.
 */
export const SHRINKS_FIRST = 1_000_000;
