import type { TextStyle } from 'react-native';

/**
 * Ends a placeholder that is too long with dots. Phones do this by themselves. A browser would cut a letter
 * in two.
 */
export const dottedHint = { textOverflow: 'ellipsis' } as TextStyle;
