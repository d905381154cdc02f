/** "inactive": the app is visible, but the system covers it for a moment, as with an incoming call. */
export type AppActivity = 'active' | 'inactive' | 'background';

/** Null in Node. */
const page = typeof document === 'undefined' ? null : document;

export const getAppActivity = (): AppActivity => (page?.hidden ? 'background' : 'active');

export function subscribeAppActivity(listener: (activity: AppActivity) => void): () => void {
  const changed = () => listener(getAppActivity());
  page?.addEventListener('visibilitychange', changed);
  return () => page?.removeEventListener('visibilitychange', changed);
}
