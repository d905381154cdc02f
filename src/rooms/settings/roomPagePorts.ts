import type { PlainMessageKey } from '@/i18n/keys';
import type { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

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
  onFailed: () => void = () => ports.tell('spaces_manage_action_failed'),
): Promise<boolean> {
  if (!ports.isCurrent()) return false;
  const done = await request().then(
    (answer) => ({ answer }),
    () => null,
  );
  if (!ports.isCurrent()) return false;
  if (done) await onDone(done.answer);
  else {
    onFailed();
    ports.reloadRoom();
  }
  return done !== null;
}
