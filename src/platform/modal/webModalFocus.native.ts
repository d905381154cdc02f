/** On a phone, the system moves the focus, not the app. */
export const focusWebModal = (_container: unknown, _preferred?: unknown): null => null;
export const restoreWebModalFocus = (_element: unknown): boolean => false;
