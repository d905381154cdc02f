/** The desktop app's window has no frame: it is moved by the areas that carry this mark. */
export const movesWindow = { dataSet: { desktopDrag: 'true' } };

/** For the controls inside such an area: a press on them does not move the window. */
export const keepsWindow = { dataSet: { desktopDrag: 'false' } };
