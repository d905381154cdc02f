import { backoff } from '@/model/async/backoff';
import { delay } from '@/model/async/delay';
import { failureStatus, hasAnswered, isDenied } from '@/model/failure/apiErrorStatus';
import { isTimeout, isWithoutAnswer } from '@/model/failure/noAnswer';
import {
  isUnconfirmed,
  type UncheckableChange,
  UnconfirmedChangeError,
} from '@/model/failure/unconfirmedChange';
import { isMachineRefusal, wasNotSent } from '@/model/machine/machineAnswer';
import { getNetworkReport } from '@/platform/network';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';

/**
 * How to find out whether a change was made, if its answer is lost.
 *
 * `wasRefused`: whether the request was refused. The change may be made all the same: a browser may send a
 * request twice by itself, and the service then refuses the second one. So after a refusal, only the changed thing
 * itself is a proof. For example, a person who can't read a room any more may have left the room, but the room need
 * not be dissolved.
 */
export type Proof<Made> =
  /**
   * Looks for the result of the change, and returns it. `failure` is what the request has failed with.
   *
   * To recognise a new record, compare with what the service had before the request (`comparedWith`).
   */
  | { find(wasRefused: boolean, failure: unknown): Promise<Made | null | undefined> }
  /** Only tells whether the change was made. `change` then returns undefined. */
  | { isMade(wasRefused: boolean): Promise<boolean> }
  /** A lost answer does no harm: the caller can repeat the request, and the change is still made only once. */
  | 'repeatable'
  /** Nobody can find out. The person reads the text of this change. */
  | { uncheckable: UncheckableChange };

/** The result of a change. Undefined if it was made, but only `isMade` could tell. */
type Result<Made, Given extends Proof<Made>> = Given extends { isMade: unknown }
  ? Made | undefined
  : Made;

/** The `find` of a change whose result can't be recognised. */
export async function cannotTell(wasRefused: boolean): Promise<null> {
  if (wasRefused) return null;
  throw new UnconfirmedChangeError();
}

/**
 * A proof that compares with what the service had before the request. `readBefore` must ask the service: a store may
 * lack a record that another device has created. If the service answers with an error, it may make the change all the
 * same, so the change is sent, and only its result could not be recognised. Fails if there is no answer at all.
 */
export async function comparedWith<Before, Made>(
  readBefore: () => Promise<Before>,
  find: (before: Before) => Promise<Made | null | undefined>,
): Promise<{ find(wasRefused: boolean): Promise<Made | null | undefined> }> {
  try {
    const before = await readBefore();
    return { find: () => find(before) };
  } catch (error) {
    if (isWithoutAnswer(error)) throw error;
    return { find: cannotTell };
  }
}

/** For this long after the request, the app looks for the result. */
const PATIENCE_MS = 60_000;
const LOOK_PAUSE = { baseMs: 1000, maxMs: 8000 };

/** If a request repeats a change that is already made, the service may refuse the request with these statuses. */
const REPETITION_REFUSED = [403, 404, 409, 410];

const mayHaveBeenMade = (failure: unknown): boolean => {
  if (wasNotSent(failure)) return false;
  if (isMachineRefusal(failure)) return true;
  const status = failureStatus(failure) ?? 500;
  return status >= 500 || status === 408 || REPETITION_REFUSED.includes(status);
};

const isRefused = (failure: unknown): boolean => isMachineRefusal(failure) || isDenied(failure);

/**
 * Makes a function that sends changing requests. Only this function gets `send`, so no change can be sent without
 * a proof.
 *
 *   answered ──────────────────────────────▶ done
 *   refused ───▶ look ── made ─────────────▶ done
 *                     └─ not made ─────────▶ fails with the refusal
 *   no answer ─▶ look ── made ─────────────▶ done
 *                 ▲   ├─ not made ─────────▶ fails
 *                 └───┴─ no network, or the other side may still be at work: again, for up to a minute.
 *                        Then fails with an `UnconfirmedChangeError`, if it is still not known.
 */
export const createChange =
  <Send>(send: Send) =>
  async <Made, Given extends Proof<Made>>(
    request: (send: Send) => Promise<Made>,
    proof: Given & Proof<Made>,
  ): Promise<Result<Made, Given>> => {
    const startedAt = performance.now();
    const isCurrent = whileSameAccount();
    const network = getNetworkReport().catch(() => null);
    try {
      return (await request(send)) as Result<Made, Given>;
    } catch (failure) {
      const wasOffline = (await network)?.isConnected === false;
      if (wasOffline || proof === 'repeatable' || !mayHaveBeenMade(failure)) throw failure;
      const until = startedAt + PATIENCE_MS;
      const made = await lookFor<Made>(
        proof,
        failure,
        () => isCurrent() && performance.now() < until,
      );
      return made as Result<Made, Given>;
    }
  };

/** The function with which changes are sent that `Send` carries. */
export type Change<Send> = ReturnType<typeof createChange<Send>>;

/** Returns what was made, or fails. `goesOn`: whether to look once more. */
async function lookFor<Made>(
  proof: Exclude<Proof<Made>, 'repeatable'>,
  failure: unknown,
  goesOn: () => boolean,
): Promise<Made | undefined> {
  const wasRefused = isRefused(failure);
  const unconfirmed = (change?: UncheckableChange) =>
    wasRefused ? failure : new UnconfirmedChangeError(change);
  if ('uncheckable' in proof) throw unconfirmed(proof.uncheckable);

  /** How often in a row the result was missing. A request whose connection broke may arrive a moment later. */
  let missing = 0;
  for (let looks = 0; ; looks += 1) {
    try {
      if ('isMade' in proof) {
        if (await proof.isMade(wasRefused)) return undefined;
      } else {
        const made = await proof.find(wasRefused, failure);
        if (made) return made;
      }
      missing += 1;
    } catch (error) {
      if (isUnconfirmed(error)) throw error;
      // A machine has nearly always refused for good, so the person doesn't wait for another look.
      if (isRefused(error) || isMachineRefusal(failure)) throw unconfirmed();
      missing = 0;
    }
    if (missing > 0 && (wasRefused || hasAnswered(failure))) throw failure;
    if (missing > 1 && !isTimeout(failure)) throw failure;
    if (!goesOn()) throw missing > 0 ? failure : new UnconfirmedChangeError();
    await delay(backoff(looks, LOOK_PAUSE));
  }
}
