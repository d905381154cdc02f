export interface DialogButton {
  text: string;
  /** The cancelling button also answers for a tap outside, the back button and Escape. */
  style?: 'default' | 'cancel' | 'destructive';
  onPress?: () => void;
}

export interface AlertOptions {
  /** Called in place of the cancelling button when the dialog is left without a choice. */
  onDismiss?: () => void;
  /** Only a button ends the dialog. */
  insists?: boolean;
}

export interface ConfirmOptions {
  title: string;
  message?: string;
  confirmLabel: string;
  cancelLabel: string;
  destructive?: boolean;
}

export interface ActionSheetOptions extends AlertOptions {
  title?: string;
  message?: string;
  /** In the order shown; the cancelling one stands apart at the end. */
  buttons: DialogButton[];
}

export interface Dialogs {
  /** The phone's alert. Without buttons it has one that says "OK" in the app's language. */
  alert(title: string, message?: string, buttons?: DialogButton[], options?: AlertOptions): void;
  /** True when the person confirmed; every other way out is a no. */
  confirm(options: ConfirmOptions): Promise<boolean>;
  /** A list of choices at the lower edge. */
  actionSheet(options: ActionSheetOptions): void;
}
