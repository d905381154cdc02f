/** An ordinary phone, held upright. All tests use this size. */
export const SCREEN = { width: 390, height: 844, scale: 2, fontScale: 1 } as const;
export const INSETS = { top: 24, right: 0, bottom: 16, left: 0 } as const;
