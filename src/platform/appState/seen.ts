import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { surface } from '@/platform/surface';

/** An iframe's page posts this to the app when the cursor leaves the iframe or returns to it. */
export const FRAME_FOCUS = 'frame-focus';

/**
 * Whether the person sees the app. Only then do new messages count as read. The desktop's window may be
 * visible while the person works in another window, so it must also have the focus.
 */
export const isAppSeen = (): boolean =>
  getAppActivity() === 'active' && (surface !== 'desktop' || document.hasFocus());

/** Calls the listener whenever the result of `isAppSeen` may have changed. */
export function subscribeAppSeen(listener: () => void): () => void {
  const unsubscribe = subscribeAppActivity(listener);
  if (surface !== 'desktop') return unsubscribe;
  const ending = new AbortController();
  const { signal } = ending;
  window.addEventListener('focus', listener, { signal });
  window.addEventListener('blur', listener, { signal });
  // While the cursor is in an iframe, browsers report only to the iframe that the window gets or loses the focus.
  const onMessage = ({ data }: MessageEvent) => data === FRAME_FOCUS && listener();
  window.addEventListener('message', onMessage, { signal });
  return () => {
    unsubscribe();
    ending.abort();
  };
}
