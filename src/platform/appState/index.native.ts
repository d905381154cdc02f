import { AppState, type AppStateStatus } from 'react-native';
import type { AppActivity } from '.';

const activityOf = (status: AppStateStatus): AppActivity =>
  status === 'active' || status === 'background' ? status : 'inactive';

export const getAppActivity = (): AppActivity => activityOf(AppState.currentState);

export function subscribeAppActivity(listener: (activity: AppActivity) => void): () => void {
  const subscription = AppState.addEventListener('change', (status) =>
    listener(activityOf(status)),
  );
  return () => subscription.remove();
}
