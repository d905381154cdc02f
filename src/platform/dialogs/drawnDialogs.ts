import { createStore } from 'zustand/vanilla';
import { visibleSentence } from '@/model/text/visibleText';
import type {
  ActionSheetOptions,
  AlertOptions,
  ConfirmOptions,
  DialogButton,
  Dialogs,
} from './types';

/** A dialog that the app draws itself, where the system has none that fits. */
export interface DrawnDialog extends ActionSheetOptions {
  id: number;
  kind: 'alert' | 'sheet';
}

/** The last one lies on top; the ones below wait for their turn to come back. */
export const drawnDialogs = createStore<{ stack: readonly DrawnDialog[] }>(() => ({ stack: [] }));

let lastId = 0;

/** A question, and an answer to it, may name a file or a person. */
export const inWords = (text: string | undefined) => text && visibleSentence(text);

export const buttonsInWords = (buttons: readonly DialogButton[]): DialogButton[] =>
  buttons.map((button) => ({ ...button, text: visibleSentence(button.text) }));

let okLabel = () => 'OK';

/** Gives the button of a plain notice its word in the app's language. */
export function setOkLabel(label: () => string): void {
  okLabel = label;
}

export const okButton = (): DialogButton => ({ text: okLabel() });

export function drawDialog(dialog: Omit<DrawnDialog, 'id'>): void {
  lastId += 1;
  const drawn = {
    ...dialog,
    title: inWords(dialog.title),
    message: inWords(dialog.message),
    buttons: buttonsInWords(dialog.buttons),
    id: lastId,
  };
  drawnDialogs.setState(({ stack }) => ({ stack: [...stack, drawn] }));
}

/** The dialog is gone before the handler runs, so the handler may open the next one. */
function leave(dialog: DrawnDialog, handler: (() => void) | undefined): void {
  const { stack } = drawnDialogs.getState();
  if (!stack.includes(dialog)) return;
  drawnDialogs.setState({ stack: stack.filter((other) => other !== dialog) });
  handler?.();
}

export const chooseButton = (dialog: DrawnDialog, button: DialogButton): void =>
  leave(dialog, button.onPress);

/** What leaving without a choice does; null when the dialog insists on one. */
export function dismissHandler(
  buttons: readonly DialogButton[],
  options: AlertOptions,
): (() => void) | null {
  if (options.insists) return null;
  if (options.onDismiss) return options.onDismiss;
  const button = buttons.find(({ style }) => style === 'cancel') ?? buttons[0];
  if (buttons.length > 1 && button?.style !== 'cancel') return null;
  return () => button?.onPress?.();
}

export function dismissDialog(dialog: DrawnDialog): void {
  const handler = dismissHandler(dialog.buttons, dialog);
  if (handler) leave(dialog, handler);
}

/** For a place that is gone: nothing that was asked there has an answer any more. */
export function dismissDialogs(): void {
  for (const dialog of drawnDialogs.getState().stack) {
    leave(dialog, dismissHandler(dialog.buttons, dialog) ?? undefined);
  }
}

export const drawAlert: Dialogs['alert'] = (title, message, buttons = [okButton()], options = {}) =>
  drawDialog({ kind: 'alert', title, message, buttons, ...options });

export const drawActionSheet: Dialogs['actionSheet'] = (options) =>
  drawDialog({ kind: 'sheet', ...options });

export function confirmWith(alert: Dialogs['alert'], options: ConfirmOptions): Promise<boolean> {
  return new Promise((resolve) => {
    alert(options.title, options.message, [
      { text: options.cancelLabel, style: 'cancel', onPress: () => resolve(false) },
      {
        text: options.confirmLabel,
        style: options.destructive ? 'destructive' : 'default',
        onPress: () => resolve(true),
      },
    ]);
  });
}
