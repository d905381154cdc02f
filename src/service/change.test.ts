import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NoAnswerError } from '@/model/failure/noAnswer';
import { createChange, type Proof } from '@/service/change';
import { ApiError } from '@/service/http/apiError';
import { requestTimeoutError } from '@/service/http/requestDeadline';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const refused = (status: number) => new ApiError(status, `status ${status}`);
const cutOff = new NoAnswerError('fetch failed: unexpected end of stream');
const timedOut = requestTimeoutError();

type Seen = 'made' | 'missing' | Error;

/** Sends a change that fails with `failure`. `looks` are the results of looking for it; the last one repeats. */
async function attempt(failure: Error, looks: Seen[]) {
  const startedAt = Date.now();
  const find = vi.fn(async () => {
    const seen = looks.length > 1 ? looks.shift() : looks[0];
    if (seen instanceof Error) throw seen;
    return seen === 'made' ? 'it' : null;
  });
  const change = createChange(() => Promise.reject(failure));
  const outcome = change((send) => send(), { find }).catch((error: Error) => error.message);
  await vi.runAllTimersAsync();
  return [await outcome, Math.round((Date.now() - startedAt) / 1000)];
}

test.each<[string, Error, Seen[], string, seconds: number]>([
  ['its answer is lost', cutOff, ['made'], 'it', 0],
  ['it arrives a moment after the connection broke', cutOff, ['missing', 'made'], 'it', 1],
  ['it never arrived', cutOff, ['missing'], cutOff.message, 1],
  ['the network is away for a while', cutOff, [cutOff, cutOff, cutOff, 'made'], 'it', 7],
  ['the network stays away', cutOff, [cutOff], 'unconfirmed', 63],
  ['a slow service needs 30 s for it', timedOut, [...Array(6).fill('missing'), 'made'], 'it', 31],
  ['a slow service never makes it', timedOut, ['missing'], timedOut.message, 63],
  ['the service fails after making it', refused(500), ['made'], 'it', 0],
  ['the service fails before making it', refused(500), ['missing'], 'status 500', 0],
  ['the browser has sent it twice', refused(409), ['made'], 'it', 0],
  [
    'the browser has sent it twice, and the network stays away',
    refused(409),
    [cutOff],
    'unconfirmed',
    63,
  ],
  ['it is refused', refused(403), ['missing'], 'status 403', 0],
  ['it is refused, and the result may not be read', refused(403), [refused(403)], 'status 403', 0],
  ['its result may not be read', cutOff, [refused(403)], 'unconfirmed', 0],
])('a change when %s', async (_, failure, looks, outcome, seconds) => {
  expect(await attempt(failure, looks)).toEqual([outcome, seconds]);
});

test.each<[string, Error, Proof<string>, string]>([
  ['a wrong input', refused(400), { isMade: vi.fn() }, 'status 400'],
  ['too many requests', refused(429), { isMade: vi.fn() }, 'status 429'],
  ['a repeatable change', cutOff, 'repeatable', cutOff.message],
  [
    'an uncheckable change',
    cutOff,
    { uncheckable: 'device_sign_in' },
    'unconfirmed_device_sign_in',
  ],
  ['a refused uncheckable change', refused(410), { uncheckable: 'device_sign_in' }, 'status 410'],
])('after %s, nothing is looked for', async (_, failure, proof, message) => {
  const change = createChange(() => Promise.reject(failure));
  await expect(change((send) => send(), proof)).rejects.toThrow(message);
  if (typeof proof === 'object' && 'isMade' in proof) expect(proof.isMade).not.toHaveBeenCalled();
});
