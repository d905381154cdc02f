import type { Subscribable } from '@/model/screen/whenever';

/**
 * The page asks for a picture only once, and often before its machine can be reached: then the answer
 * waits for the machine.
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
