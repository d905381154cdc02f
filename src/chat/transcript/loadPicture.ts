import { type Subscribable, until } from '@/model/screen/whenever';

/**
 * Loads a picture for the page, which requests each picture only once. If the picture can't be loaded
 * because the machine is out of reach, waits for the machine and tries again.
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
