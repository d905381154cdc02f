// biome-ignore lint/correctness/useReactNativePlatformComponents: asked for on iOS only
import { ActionSheetIOS, Alert, Platform } from 'react-native';
import { getAppActivity } from '@/platform/appState';
import {
  buttonsInWords,
  confirmWith,
  dismissHandler,
  drawActionSheet,
  drawAlert,
  inWords,
} from './drawnDialogs';
import type { Dialogs } from './types';

const isIos = Platform.OS === 'ios';
/** Android's alert leaves out every button after the third. */
const mostButtons = isIos ? Number.POSITIVE_INFINITY : 3;
/** An alert that Android gets while the app is in the background never appears. */
const isLost = () => !isIos && getAppActivity() === 'background';

export const alert: Dialogs['alert'] = (title, message, buttons, options = {}) => {
  if (isLost() || (buttons && buttons.length > mostButtons)) {
    return drawAlert(title, message, buttons, options);
  }
  const onDismiss = dismissHandler(buttons ?? [], options);
  Alert.alert(inWords(title) ?? '', inWords(message), buttons && buttonsInWords(buttons), {
    cancelable: onDismiss !== null,
    onDismiss: onDismiss ?? undefined,
  });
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
      title: inWords(title),
      message: inWords(message),
      options: buttonsInWords(buttons).map((button) => button.text),
      cancelButtonIndex: cancelButtonIndex < 0 ? undefined : cancelButtonIndex,
      destructiveButtonIndex,
    },
    (index) => buttons[index]?.onPress?.(),
  );
};
