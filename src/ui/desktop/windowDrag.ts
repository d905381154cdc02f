/** The desktop app's window has no frame: it is moved by the areas that carry this mark … */
export const movesWindow = { dataSet: { desktopDrag: 'true' } };

/** … except by what is in them for pressing. */
export const keepsWindow = { dataSet: { desktopDrag: 'false' } };
