/*
 * Checks the invitation model against a simulated service, and the choice of link, the shared text
 * and the fitting of the card's title as plain functions. The model's test queues its special
 * answers before the call that is to receive them.
 */
import { expect, test, vi } from 'vitest';
import { i18n } from '@/i18n/setup';
import { REFUSED, serviceUrl, startRoom } from '@/rooms/settings/testing/startRoom';
import { fitInviteQrTitle } from './fitInviteQrTitle';
import { createRoomInvite } from './roomInvite';
import { resolveRoomShare, roomShareCopyValue, roomShareText } from './roomShare';

// Vitest moves this above the imports. `serviceUrl` is therefore called inside the function, when
// an address is wanted, and not while the mock is set up.
vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => serviceUrl() }));

test('a link that could not be loaded can be loaded again, and a reset shows the new link even if its answer is unreadable', async () => {
  const { control, ports } = await startRoom();
  const invite = createRoomInvite('r', 'open', {
    ...ports,
    reloadRoom: vi.fn(),
    onClosed: vi.fn(),
  });
  // `start` must still resolve. No link and `loading: false` together are what the page shows as a
  // failure.
  control.next('GET /rooms/r/invite-link', REFUSED);
  await invite.start();
  expect(invite.getState()).toMatchObject({ invitation: null, loading: false });
  await invite.load();
  expect(invite.getState().invitation?.url).toContain(control.roomInviteToken('r'));

  control.next('POST */reset', { type: 'alter', answer: { invite: 'unreadable' } });
  await invite.reset();
  expect(ports.tell).not.toHaveBeenCalled();
  // The token is read after the reset, so the old link would not pass.
  expect(invite.getState().invitation?.url).toContain(control.roomInviteToken('r'));
});

// The third row has a link and still shares the address: a closed room ignores an invitation link.
// The last row has none, so there is nothing to share.
test.each([
  ['open', 'link', { url: 'link', purpose: 'invite', hintKey: 'spaces_share_join_hint' }],
  ['approval', 'link', { url: 'link', purpose: 'invite', hintKey: 'spaces_share_approval_hint' }],
  ['closed', 'link', { url: 'address', purpose: 'open', hintKey: 'spaces_share_closed_hint' }],
  ['open', '', null],
] as const)('policy %s with the link "%s" shares %j', (policy, link, target) => {
  expect(resolveRoomShare('address', link, policy)).toEqual(target);
});

test('the text to share has four lines and the unescaped name', () => {
  // The "&" would come out as "&amp;" if i18next escaped the name.
  const text = roomShareText(i18n.getFixedT('en'), { url: 'u', purpose: 'open', roomName: 'R&D' });
  expect(roomShareCopyValue(text).split('\n')).toEqual([
    'Open the Vantorel room “R&D”.',
    expect.stringMatching(/^Existing members/),
    'Room：u',
    'Install：https://vantorel.example/install.md',
  ]);
});

// Latin characters count 58 and others 100. The second title has 33 Latin characters and two
// quotation marks: 24800 / 2114 = 11.7, so size 11. With 19 emoji, the ellipsis and the four
// characters around them, the last gives 24800 / 2400 = 10.3. A twentieth would give 9.9, below
// the smallest size.
test.each([
  ['Join “_”', ' Design ', 'Design', 18],
  ['Join “_”', 'Weekly design review meeting', 'Weekly design review meeting', 11],
  ['_', '群'.repeat(20), '群'.repeat(20), 12],
  ['_', '', '', 18],
  ['加入「_」', '群'.repeat(20), '群'.repeat(20), 10],
  ['加入「_」', '🎉'.repeat(21), `${'🎉'.repeat(19)}…`, 10],
])(
  'the title %s for the room "%s" shows "%s" in size %i',
  (format, name, displayName, fontSize) => {
    const fitted = fitInviteQrTitle(name, (shown) => format.replace('_', shown));
    expect(fitted).toMatchObject({ displayName, fontSize });
  },
);
