import { createStore } from 'zustand/vanilla';
import { visibleSentence } from '@/model/text/visibleText';
import type {
  ActionSheetOptions,
  AlertOptions,
  ConfirmOptions,
  DialogButton,
  Dialogs,
} from './types';

/** A dialog that the app draws itself, because the system has none that fits. */
export interface DrawnDialog extends ActionSheetOptions {
  id: number;
  kind: 'alert' | 'sheet';
}

/** The open dialogs. Only the last one is shown. When it is closed, the one before it appears again. */
export const drawnDialogs = createStore<{ stack: readonly DrawnDialog[] }>(() => ({ stack: [] }));

let lastId = 0;

/**
 * Makes invisible characters visible. A dialog's text may contain the name of a file or a person, and such
 * characters could disguise this name.
 */
export const visibleText = (text: string | undefined) => text && visibleSentence(text);

export const visibleButtons = (buttons: readonly DialogButton[]): DialogButton[] =>
  buttons.map((button) => ({ ...button, text: visibleSentence(button.text) }));

let okLabel = () => 'OK';

/** Sets the text of the "OK" button in the app's language. */
export function setOkLabel(label: () => string): void {
  okLabel = label;
}

export const okButton = (): DialogButton => ({ text: okLabel() });

export function drawDialog(dialog: Omit<DrawnDialog, 'id'>): void {
  lastId += 1;
  const drawn = {
    ...dialog,
    title: visibleText(dialog.title),
    message: visibleText(dialog.message),
    buttons: visibleButtons(dialog.buttons),
    id: lastId,
  };
  drawnDialogs.setState(({ stack }) => ({ stack: [...stack, drawn] }));
}

/** Closes a dialog, and only then calls the handler, which may open the next dialog. */
function close(dialog: DrawnDialog, handler: (() => void) | undefined): void {
  const { stack } = drawnDialogs.getState();
  if (!stack.includes(dialog)) return;
  drawnDialogs.setState({ stack: stack.filter((other) => other !== dialog) });
  handler?.();
}

export const chooseButton = (dialog: DrawnDialog, button: DialogButton): void =>
  close(dialog, button.onPress);

/**
 * Returns the function to call when the dialog is closed without a choice. By default this is the handler of
 * the "cancel" button or of the only button. Null if the person has to choose.
 */
export function dismissHandler(
  buttons: readonly DialogButton[],
  options: AlertOptions,
): (() => void) | null {
  if (options.requiresChoice) return null;
  if (options.onDismiss) return options.onDismiss;
  const button = buttons.find(({ style }) => style === 'cancel') ?? buttons[0];
  if (buttons.length > 1 && button?.style !== 'cancel') return null;
  return () => button?.onPress?.();
}

export function dismissDialog(dialog: DrawnDialog): void {
  const handler = dismissHandler(dialog.buttons, dialog);
  if (handler) close(dialog, handler);
}

/**
 * Closes all dialogs. Call this when the part of the app that has opened them is removed from the screen.
 */
export function dismissDialogs(): void {
  for (const dialog of drawnDialogs.getState().stack) {
    close(dialog, dismissHandler(dialog.buttons, dialog) ?? undefined);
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
