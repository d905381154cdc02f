/*
 * Checks how a scanned or pasted text is sorted. The three tables hold the texts that are
 * recognised, those that give null, and those that fit no other kind and become a pairing code
 * unchanged.
 */
import { expect, test } from 'vitest';
import { parseScanPayload } from '@/service/scanPayload';
import { WEB_APP_URL } from '@/service/settings';

/**
 * This is the shortest invite token allowed, and `access` has the exact length required, so
 * `slice(1)` makes either of them invalid.
 */
const invite = 'i'.repeat(32);
const access = 'k'.repeat(43);
const room = (roomId: string, inviteToken = '') => ({ kind: 'room', roomId, inviteToken });

test.each([
  [`${WEB_APP_URL}/spaces/r1`, room('r1')],
  [` ${WEB_APP_URL}/spaces/r1?invite=${invite}\n`, room('r1', invite)],
  [`${WEB_APP_URL}/spaces/a%20b`, room('a b')],
  ['http://localhost:8081/spaces/r1', room('r1')],
  [
    'http://127.0.0.1/machine-invites/0123456789abcdef',
    { kind: 'share', token: '0123456789abcdef' },
  ],
  [`room-access:r1:${access}`, { kind: 'roomAccess', roomId: 'r1', token: access }],
  ['qr: q1 ', { kind: 'login', token: 'q1' }],
  ['share:s1', { kind: 'share', token: 's1' }],
  ['pair:p1', { kind: 'pair', token: 'p1' }],
  ['p1', { kind: 'pair', token: 'p1' }],
])('the text %j is recognised', (text, payload) => {
  // A room also has a `url`, which the table leaves out, so only the listed fields are compared.
  expect(parseScanPayload(text)).toMatchObject(payload);
});

// A known prefix without a token gives null, and does not fall through to a pairing code such as
// "qr:".
test.each(['', '  ', 'qr:  ', 'share:', 'pair: '])('%j has no meaning', (text) => {
  expect(parseScanPayload(text)).toBeNull();
});

// Each text narrowly misses a rule: "%2F" decodes to a slash, "a%" can't be decoded, and prefixes
// must be in lower case.
test.each([
  `${WEB_APP_URL}/spaces/r1?invite=${invite.slice(1)}`,
  `${WEB_APP_URL}/spaces/r1?invite=${invite}&x=1`,
  `${WEB_APP_URL}/spaces/r1#x`,
  `${WEB_APP_URL}/spaces/a%2Fb`,
  `${WEB_APP_URL}/spaces/a%`,
  `${WEB_APP_URL.replace('https://', 'https://me@')}/spaces/r1`,
  `${WEB_APP_URL.replace('https:', 'http:')}/spaces/r1`,
  'https://evil.example/spaces/r1',
  `${WEB_APP_URL}/machine-invites/0123456789abcde`,
  `${WEB_APP_URL}/machine-invites/0123456789abcdef?x=1`,
  `room-access:r1:${access.slice(1)}`,
  'QR:q1',
])('%j counts as a pairing code', (text) => {
  expect(parseScanPayload(text)).toEqual({ kind: 'pair', token: text });
});
