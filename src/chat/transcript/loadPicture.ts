import type { Subscribable } from '@/model/screen/whenever';

/**
 * The page asks for each picture only once, often before the machine can be reached. If the picture
 * can't be loaded then, this waits for the machine and tries again.
 */
export async function loadPicture(
  chat: Subscribable & { getState(): { isReachable: boolean } },
  load: () => Promise<string | null>,
): Promise<string | null> {
  const isReachable = () => chat.getState().isReachable;
  const couldBeAsked = isReachable();
  const picture = await load();
  if (picture || (couldBeAsked && isReachable())) return picture;
  await new Promise<void>((resolve) => {
    const look = () => {
      if (!isReachable()) return;
      stop();
      resolve();
    };
    const stop = chat.subscribe(look);
    look();
  });
  return loadPicture(chat, load);
}
