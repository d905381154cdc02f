import { AppState, type AppStateStatus } from 'react-native';
import type { AppActivity } from '.';

/** iOS passes through "inactive" on its way; for the app that is not in front either. */
const activityOf = (status: AppStateStatus): AppActivity =>
  status === 'active' ? 'active' : 'background';

export const getAppActivity = (): AppActivity => activityOf(AppState.currentState);

export function subscribeAppActivity(listener: (activity: AppActivity) => void): () => void {
  const subscription = AppState.addEventListener('change', (status) =>
    listener(activityOf(status)),
  );
  return () => subscription.remove();
}
