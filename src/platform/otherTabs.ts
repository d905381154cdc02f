import { hasPage } from '@/platform/browserPage';

/** The longest time to wait for another tab, which the browser may have paused. */
const PATIENCE_MS = 20_000;

/**
 * Runs work that the tabs of a browser must not do at the same time. Old browsers, and pages without HTTPS,
 * can't coordinate their tabs, so there the work runs at once.
 */
export async function inOneTab<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return work();
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), PATIENCE_MS);
  let running: Promise<Result> | undefined;
  const start = () => {
    clearTimeout(timer);
    running = work();
    return running;
  };
  return locks.request(name, { signal: patience.signal }, start).catch(() => running ?? work());
}

/** Passes values to the other tabs of a browser. Returns the function that sends one. */
export function connectTabs<Value>(
  name: string,
  onValue: (value: Value) => void,
): (value: Value) => void {
  if (!hasPage) return () => {};
  try {
    const channel = new BroadcastChannel(name);
    channel.onmessage = ({ data }: MessageEvent<Value>) => onValue(data);
    return (value) => channel.postMessage(value);
  } catch {
    // Old browsers have no channels, and Firefox refuses them if it blocks all cookies.
    return () => {};
  }
}
