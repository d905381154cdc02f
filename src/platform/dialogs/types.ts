export interface DialogButton {
  text: string;
  /** The "cancel" button also handles a tap outside the dialog, the back button and Escape. */
  style?: 'default' | 'cancel' | 'destructive';
  onPress?: () => void;
}

export interface AlertOptions {
  /** Called instead of the "cancel" button when the dialog is closed without a choice. */
  onDismiss?: () => void;
  /** The dialog can be closed only with one of its buttons. */
  requiresChoice?: boolean;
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
  /** In the order in which they are shown. The "cancel" button is apart from the others, at the end. */
  buttons: DialogButton[];
}

export interface Dialogs {
  /** The phone's alert. Without buttons it has one that says "OK" in the app's language. */
  alert(title: string, message?: string, buttons?: DialogButton[], options?: AlertOptions): void;
  /** True when the person confirms. Closing the dialog in any other way means no. */
  confirm(options: ConfirmOptions): Promise<boolean>;
  /** A list of choices at the lower edge. */
  actionSheet(options: ActionSheetOptions): void;
}
