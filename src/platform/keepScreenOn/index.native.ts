import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';

const TAG = 'app';

/** The library takes the calls in order. A call fails while the app has no window, whose screen could sleep. */
export function keepScreenOn(isOn: boolean): void {
  // Comes before each activation too: if Android has replaced the app's window since the last one, the library
  // would otherwise believe that the screen is already kept on.
  deactivateKeepAwake(TAG).catch(() => {});
  if (isOn) activateKeepAwakeAsync(TAG).catch(() => {});
}
