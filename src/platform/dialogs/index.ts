import { confirmWith, drawActionSheet, drawAlert } from './drawnDialogs';
import type { Dialogs } from './types';

/** A browser's own dialogs can't have the app's buttons, so `ui/modal/DialogHost` draws all dialogs. */
export const alert: Dialogs['alert'] = drawAlert;
export const confirm: Dialogs['confirm'] = (options) => confirmWith(alert, options);
export const actionSheet: Dialogs['actionSheet'] = drawActionSheet;
