// biome-ignore lint/correctness/useReactNativePlatformComponents: used on iOS only
import { ActionSheetIOS, Alert, Platform } from 'react-native';
import { getAppActivity } from '@/platform/appState';
import {
  confirmWith,
  dismissHandler,
  drawActionSheet,
  drawAlert,
  okButton,
  visibleButtons,
  visibleText,
} from './drawnDialogs';
import type { DialogButton, Dialogs } from './types';

const isIos = Platform.OS === 'ios';
let isAlertOpen = false;

/**
 * Whether Android's own alert can be used. It shows only three buttons, never appears if it is opened while
 * the app is in the background, and cancels an alert that is already open. The app draws other alerts itself.
 */
const androidCanShow = (buttons: readonly DialogButton[]): boolean =>
  buttons.length <= 3 && getAppActivity() !== 'background' && !isAlertOpen;

const closing = (handler?: (() => void) | null) => () => {
  isAlertOpen = false;
  handler?.();
};

export const alert: Dialogs['alert'] = (title, message, buttons = [okButton()], options = {}) => {
  if (!isIos && !androidCanShow(buttons)) return drawAlert(title, message, buttons, options);
  isAlertOpen = true;
  const onDismiss = dismissHandler(buttons, options);
  Alert.alert(
    visibleText(title) ?? '',
    visibleText(message),
    visibleButtons(buttons).map((button) => ({ ...button, onPress: closing(button.onPress) })),
    { cancelable: onDismiss !== null, onDismiss: closing(onDismiss) },
  );
};

export const confirm: Dialogs['confirm'] = (options) => confirmWith(alert, options);

export const actionSheet: Dialogs['actionSheet'] = (options) => {
  if (!isIos) return drawActionSheet(options);
  const { title, message, buttons } = options;
  const cancelButtonIndex = buttons.findIndex((button) => button.style === 'cancel');
  const destructiveButtonIndex = buttons.flatMap((button, index) =>
    button.style === 'destructive' ? [index] : [],
  );
  ActionSheetIOS.showActionSheetWithOptions(
    {
      title: visibleText(title),
      message: visibleText(message),
      options: visibleButtons(buttons).map((button) => button.text),
      cancelButtonIndex: cancelButtonIndex < 0 ? undefined : cancelButtonIndex,
      destructiveButtonIndex,
    },
    (index) => buttons[index]?.onPress?.(),
  );
};
