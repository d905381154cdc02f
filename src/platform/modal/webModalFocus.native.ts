/** A phone's views take no focus from the app. */
export const focusWebModal = (_container: unknown, _preferred?: unknown): null => null;
export const restoreWebModalFocus = (_element: unknown): boolean => false;
