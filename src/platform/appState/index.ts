/**
 * "inactive" means that something of the system covers the visible app for a moment, such as an incoming
 * call.
 */
export type AppActivity = 'active' | 'inactive' | 'background';

const page = typeof document === 'undefined' ? null : document;

export const getAppActivity = (): AppActivity => (page?.hidden ? 'background' : 'active');

export function subscribeAppActivity(listener: (activity: AppActivity) => void): () => void {
  const changed = () => listener(getAppActivity());
  page?.addEventListener('visibilitychange', changed);
  return () => page?.removeEventListener('visibilitychange', changed);
}
