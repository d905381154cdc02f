/**
 * Props for an area with which the person can move the window by dragging. The desktop app's window has no
 * title bar.
 */
export const movesWindow = { dataSet: { desktopDrag: 'true' } };

/** Props for a control inside such an area. Dragging the control does not move the window. */
export const keepsWindow = { dataSet: { desktopDrag: 'false' } };
