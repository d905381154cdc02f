/** "inactive" means that the app is visible, but for a moment behind something of the system. */
export type AppActivity = 'active' | 'inactive' | 'background';

const page = typeof document === 'undefined' ? null : document;

export const getAppActivity = (): AppActivity => (page?.hidden ? 'background' : 'active');

export function subscribeAppActivity(listener: (activity: AppActivity) => void): () => void {
  const changed = () => listener(getAppActivity());
  page?.addEventListener('visibilitychange', changed);
  return () => page?.removeEventListener('visibilitychange', changed);
}
