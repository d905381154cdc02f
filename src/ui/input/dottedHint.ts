import type { TextStyle } from 'react-native';

/** A hint that is too long ends in dots. Phones do so by themselves, a browser cuts a letter in two. */
export const dottedHint = { textOverflow: 'ellipsis' } as TextStyle;
