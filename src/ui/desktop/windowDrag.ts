/**
 * The desktop app's window has no title bar. The person moves the window by dragging an area with this
 * mark.
 */
export const movesWindow = { dataSet: { desktopDrag: 'true' } };

/** For the controls inside such an area: a press on them does not move the window. */
export const keepsWindow = { dataSet: { desktopDrag: 'false' } };
