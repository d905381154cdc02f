import type { PlainMessageKey } from '@/i18n/keys';
import type { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { type ChangeFailure, changeFailure } from './roomChanges';

type RoomClient = typeof roomAccountClient;

/** What the model of a settings page needs: some calls of the service, and these functions. */
export type RoomPagePorts<Call extends keyof RoomClient> = Pick<RoomClient, Call> & {
  /** Whether the account that opened the page is still signed in. */
  isCurrent(): boolean;
  tell(failure: PlainMessageKey): void;
};

/** Like `RoomPagePorts`, for a page that changes the room. */
export type RoomChangePorts<Call extends keyof RoomClient> = RoomPagePorts<Call> & {
  reloadRoom(): void;
};

/**
 * Sends a request and reports the result to `onDone` or `onFailed`. Resolves to whether the request
 * succeeded. After a failure the room is loaded again, because another device may have changed it
 * first. If another account has signed in, nothing is sent or reported.
 */
export async function attempt<Answer>(
  ports: RoomChangePorts<never>,
  request: () => Promise<Answer>,
  onDone: (answer: Answer) => unknown,
  onFailed: (failure: ChangeFailure) => void = ports.tell,
): Promise<boolean> {
  if (!ports.isCurrent()) return false;
  const end = await request().then(
    (answer) => ({ answer }),
    (error) => ({ failure: changeFailure(error) }),
  );
  if (!ports.isCurrent()) return false;
  const isDone = 'answer' in end;
  if (isDone) await onDone(end.answer);
  else {
    onFailed(end.failure);
    ports.reloadRoom();
  }
  return isDone;
}
