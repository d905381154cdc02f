import { type Subscribable, until } from '@/model/screen/whenever';

/**
 * Calls `load`. If it finds no picture because the machine is out of reach, waits for the machine and calls `load`
 * again.
 */
export async function loadPicture(
  chat: Subscribable & { getState(): { isReachable: boolean } },
  load: () => Promise<string | null>,
): Promise<string | null> {
  const isReachable = () => chat.getState().isReachable;
  const couldBeAsked = isReachable();
  const picture = await load();
  if (picture || (couldBeAsked && isReachable())) return picture;
  await until(chat, isReachable);
  return loadPicture(chat, load);
}
