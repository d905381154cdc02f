import type { PlainMessageKey } from '@/i18n/keys';
import type { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { changeFailure } from './changeFailure';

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
 * Sends a request and reports the result to `onDone` or `onFailed`. After a failure the room is loaded
 * again, because another device may have changed it first. If another account has signed in, nothing is
 * sent or reported.
 */
export async function attempt<Answer>(
  ports: RoomChangePorts<never>,
  request: () => Promise<Answer>,
  onDone: (answer: Answer) => unknown,
  onFailed: (error: unknown) => void = (error) => ports.tell(changeFailure(error)),
): Promise<void> {
  if (!ports.isCurrent()) return;
  const end = await request().then(
    (answer) => ({ answer }),
    (error) => ({ error }),
  );
  if (!ports.isCurrent()) return;
  if ('answer' in end) return void (await onDone(end.answer));
  onFailed(end.error);
  ports.reloadRoom();
}
