import type { PlainMessageKey } from '@/i18n/keys';
import type { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { type ChangeFailure, changeFailure } from './roomChanges';

type RoomClient = typeof roomAccountClient;

/** What the model of one of a room's pages needs from outside: some calls of the service, and: */
export type RoomPagePorts<Call extends keyof RoomClient> = Pick<RoomClient, Call> & {
  /** Whether the account for which the page was opened is still signed in. */
  isCurrent(): boolean;
  tell(failure: PlainMessageKey): void;
};

/** And of a page that changes the room. */
export type RoomChangePorts<Call extends keyof RoomClient> = RoomPagePorts<Call> & {
  reloadRoom(): void;
};

/**
 * Makes one request, hands on how it ended, and gives whether it was done. After a failure the room is
 * read again: another device may have been first. Once another account has signed in, as it may while
 * a question is open, nothing is sent and nothing is handed on.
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
