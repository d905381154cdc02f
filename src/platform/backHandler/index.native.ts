import { BackHandler } from 'react-native';

/**
 * Calls the handler when the person presses the phone's back button. The handler returns true if it has
 * handled the press.
 */
export function onHardwareBack(handler: () => boolean): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
  return () => subscription.remove();
}
