import { confirmWith, drawActionSheet, drawAlert } from './drawnDialogs';
import type { Dialogs } from './types';

/** The browser's own dialogs are not good enough, so `ui/modal/DialogHost` draws all of them. */
export const alert: Dialogs['alert'] = drawAlert;
export const confirm: Dialogs['confirm'] = (options) => confirmWith(alert, options);
export const actionSheet: Dialogs['actionSheet'] = drawActionSheet;
