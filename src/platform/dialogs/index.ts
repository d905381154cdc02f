import { confirmWith, drawActionSheet, drawAlert } from './drawnDialogs';
import type { Dialogs } from './types';

/** A browser has no dialogs worth showing: `ui/modal/DialogHost` draws them. */
export const alert: Dialogs['alert'] = drawAlert;
export const confirm: Dialogs['confirm'] = (options) => confirmWith(alert, options);
export const actionSheet: Dialogs['actionSheet'] = drawActionSheet;
