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
  /**
   * Shows an alert. If no buttons are given, the alert has one button, which says "OK" in the app's
   * language.
   */
  alert(title: string, message?: string, buttons?: DialogButton[], options?: AlertOptions): void;
  /** Returns true if the person confirms, and false if the dialog is closed in any other way. */
  confirm(options: ConfirmOptions): Promise<boolean>;
  /** Shows a list of choices at the lower edge of the screen. */
  actionSheet(options: ActionSheetOptions): void;
}
