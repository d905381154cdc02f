/*
 * Drives the app in a browser against a local service, and follows the invitation of a room, its
 * members and its web sessions. Every test prepares room `r` through `control`, acts on the page,
 * and then checks the screen, a saved picture or the requests that the service recorded. The steps
 * of a test build on each other, so their order matters: recorded requests are cleared just before
 * the part whose requests are counted, and a refusal is set up before the click that should meet
 * it.
 */
import { readFile } from 'node:fs/promises';
import jsQR from 'jsqr';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { roomAddress, roomPath } from '@/rooms/roomNavigation';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { answer, button, goBack, sent, waitForScreen, waitForText } from './support/shell';

const openApp = phoneApp();
const BEN = '+8613900000000';
/** A name with characters that must be escaped in the picture of the invitation. */
const NAME = `Ben's "R&D" 群 <1> #2`;
/**
 * Handed to `control.next`, which applies it to the next matching request. A second attempt at the
 * same action therefore succeeds.
 */
const REFUSED = { type: 'refuse', status: 500 } as const;

/**
 * Opens the app as the person who created room `r`. The room exists before the caller's `arrange`
 * runs, so that callback can already add things to it, as the browser sessions below do.
 */
const openAsOwner = (path: string, arrange?: (control: Control) => unknown) =>
  openApp({
    path,
    signedIn: true,
    language: 'en',
    arrange(control) {
      control.addRoom(HOME.userId, { id: 'r', name: NAME });
      // Ben has an account but is not in the room. One test lets him try an invitation, another
      // lets him ask to join.
      control.addAccount(BEN, { id: 'ben', name: 'Ben' });
      arrange?.(control);
    },
  });

/**
 * Saves the QR code and returns the file name with the text read from the picture, so that one
 * comparison checks both. The text is undefined if no code is found. The PNG is decoded inside the
 * page, because Node has no canvas of its own.
 */
async function saveAndScan(page: Page) {
  // Listening starts before the click. The other way round, a quick download could begin before
  // anyone waits for it.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    button(page, 'Save QR code').click(),
  ]);
  await button(page, 'Saved').waitFor();
  const png = await readFile(await download.path(), 'base64');
  const { width, height, pixels } = await page.evaluate(async (base64) => {
    const picture = Object.assign(new Image(), { src: `data:image/png;base64,${base64}` });
    // Without this wait the image may not be ready, and the canvas would stay blank.
    await picture.decode();
    const { width, height } = picture;
    const context = new OffscreenCanvas(width, height).getContext('2d');
    context?.drawImage(picture, 0, 0);
    const bytes = context?.getImageData(0, 0, width, height).data.buffer ?? new ArrayBuffer(0);
    return { width, height, pixels: new Uint8Array(bytes) };
  }, png);
  return [download.suggestedFilename(), jsQR(new Uint8ClampedArray(pixels), width, height)?.data];
}

test('the saved picture contains the invitation; a new invitation replaces the old one, and a closed room shares only its address', async () => {
  const { page, control, service } = await openAsOwner('/spaces/open-on-computer?roomId=r');
  // A function, because the token changes during the test: each call reads the one that the
  // service holds at that moment. `oldPath` is a plain value and keeps the first token.
  const link = () => roomAddress('r', control.roomInviteToken('r'));
  const oldPath = roomPath('r', control.roomInviteToken('r'));
  expect(await saveAndScan(page)).toEqual(['vantorel-group-invite.png', link()]);
  await button(page, 'Copy invitation').click();
  await button(page, 'Link Copied').waitFor();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain(
    `\nInvite：${link()}\n`,
  );

  await at(page, 'room-invite-reset').click();
  await answer(page, 'Regenerate');
  await button(page, 'Copy invitation').waitFor();
  // `link()` runs after the scan, so it gives the new token. A picture that still held the old one
  // would fail here.
  expect(await saveAndScan(page)).toEqual(['vantorel-group-invite.png', link()]);
  // Ben gets a session of his own through the stored sign-in, and opens the replaced invitation on
  // the same service.
  const stored = { vantorel_auth: JSON.stringify(control.signIn(BEN)) };
  const { page: ben } = await openApp({ service, stored, language: 'en', path: oldPath });
  await waitForText(ben, 'This invitation is unavailable');

  // The steps above may have asked for the invitation link. After clearing, the empty list below
  // speaks for the closed room alone.
  control.clearRequests();
  await at(page, 'room-invite-close').click();
  await answer(page, 'Close invitations');
  await waitForText(page, 'Existing members only');
  // A closed room has another file name, and its address carries no token.
  expect(await saveAndScan(page)).toEqual(['vantorel-group.png', roomAddress('r')]);
  expect(await at(page, 'room-invite-reset').count()).toBe(0);
  expect(control.requests('GET */invite-link')).toEqual([]);
  await at(page, 'room-invite-url').click();
  await waitForScreen(page, 'room');
});

test('dots lead the owner to a request to join; the owner approves it, removes the member and dissolves the room', async () => {
  const { page, control } = await openAsOwner('/spaces');
  await at(page, 'room-row-r').click();
  await at(page, 'room-details').click();
  await page.getByRole('switch', { description: /^Includes mentions of you/ }).waitFor();
  await at(page, 'room-open-manage').click();
  await at(page, 'room-join-policy').click();
  await at(page, 'room-join-policy-approval').click();
  // The click returns before the request has reached the service, hence the poll. The exact list
  // also rules out a second PATCH.
  await expect.poll(() => sent(control, 'PATCH /rooms/r')).toEqual([{ joinPolicy: 'approval' }]);
  await goBack(page);

  // The request is made while the page is already open, so the dot has to appear without a reload.
  control.requestToJoinRoom('r', 'ben', 'Let me in');
  await at(page, 'room-open-manage').getByLabel('Pending requests').click();
  await waitForText(page, 'Let me in');
  // Ben's first approval fails. His request must stay in the list, because the next approval is
  // meant for him.
  control.next('POST */review', REFUSED);
  await button(page, 'Approve').click();
  await waitForText(page, 'The action failed');
  await answer(page, 'OK');

  control.addAccount('+8613900000002', { id: 'cara', name: 'Cara' });
  control.requestToJoinRoom('r', 'cara');
  const requests = at(page, 'room-join-request');
  await requests.getByText('Cara').waitFor();
  // Drops the refused approval from the record, so that the count of reviews below starts at zero.
  control.clearRequests();
  await button(page, 'Approve').first().click();
  // Two requests become one: Ben's is gone and Cara's takes its place.
  await expect.poll(() => requests.count()).toBe(1);
  // This is the second half of a double tap. Cara's request has just moved under the finger.
  await page.mouse.down();
  await page.mouse.up();
  await button(page, 'Reject').click();
  await expect.poll(() => requests.count()).toBe(0);
  // Ben's approval and Cara's rejection. If the second tap had counted, another `approve` would
  // stand between them.
  expect(sent(control, 'POST */review')).toEqual([{ decision: 'approve' }, { decision: 'reject' }]);
  // The dots also disappear from the screens behind this one.
  await expect.poll(() => page.getByLabel('Pending requests').count(), { timeout: 30_000 }).toBe(0);
  await goBack(page);

  // The owner and Ben, since Cara was rejected.
  await at(page, 'room-open-members').getByText('2 people').click();
  await button(page, 'View Ben profile').click();
  await at(page, 'room-member-profile').getByText('Ben').waitFor();
  await button(page, 'Close').click();
  await button(page, 'Manage').click();
  await at(page, 'room-member-remove').click();
  await answer(page, 'Remove');
  await button(page, 'View Ben profile').waitFor({ state: 'hidden' });
  await goBack(page);

  await at(page, 'room-open-manage').click();
  await at(page, 'room-dissolve').click();
  await answer(page, 'Dissolve group chat');
  await waitForScreen(page, 'rooms');
  // Counts the room's screen in the whole document, so one left hidden behind the list would fail
  // too.
  expect(await page.getByTestId('room-screen').count()).toBe(0);
});

test('a member deletes the history of an open room, leaves the room, and removes it from the list', async () => {
  const { page, control } = await openApp({
    path: '/room-workspace?roomId=r',
    signedIn: true,
    language: 'en',
    arrange(control) {
      // Ben creates the room, which makes the signed-in person an ordinary member.
      control.addRoom(control.addAccount(BEN, { name: 'Ben' }).id, { id: 'r', name: NAME });
      control.addRoomMember('r', HOME.userId);
      control.addRoomMessage('r', 'Ben', 'Old news');
    },
  });
  const deleteRecord = async () => {
    await at(page, 'room-delete-record').click();
    await answer(page, 'Delete chat history');
  };
  await waitForText(page, 'Old news');
  await at(page, 'room-details').click();
  await deleteRecord();
  // The details cover the conversation, so being out of sight proves nothing. The message has to
  // leave the document.
  await page.getByText('Old news').waitFor({ state: 'detached' });
  expect(await at(page, 'room-open-manage').count()).toBe(0);

  await at(page, 'room-open-invite').click();
  await button(page, 'Copy invitation').waitFor();
  // Ben created the room and comes first, so index 1 is the signed-in person.
  control.removeRoomMember('r', control.roomMembers('r')[1]?.displayAlias ?? '');
  await waitForText(page, 'You were removed from the group chat');
  // The invitation page stays open throughout. It must withdraw its content when the person is
  // removed, and bring it back when they are added again, without any navigation.
  await button(page, 'Copy invitation').waitFor({ state: 'detached' });
  control.addRoomMember('r', HOME.userId);
  await button(page, 'Copy invitation').waitFor();
  await goBack(page);

  await at(page, 'room-leave').click();
  await answer(page, 'Leave group chat');
  // A room that was left stays in the list as read only. Deleting its history is what takes it
  // out.
  await at(page, 'room-row-r').click();
  await at(page, 'room-details').click();
  await at(page, 'room-read-only').getByText('You left the group chat').waitFor();
  await deleteRecord();
  await at(page, 'rooms-empty').waitFor();
  // One deletion as a member, one after leaving.
  expect(control.requests('DELETE */record')).toHaveLength(2);
});

test('if one of three browsers cannot be signed out, it stays in the list with an error', async () => {
  const { page, control } = await openAsOwner('/spaces/browser-sessions?roomId=r', (control) => {
    // The id doubles as the label, so `Office` in the refused path below is the browser shown
    // under that name.
    for (const id of ['Home', 'Office', 'Library']) {
      control.addRoomBrowserSession('r', HOME.userId, { id, clientLabel: id });
    }
  });
  await at(page, 'room-open-browsers').getByText('3 browsers').click();
  // Ending all access sends one request per browser. Refusing a single one must not stop the
  // others: of three browsers, one remains.
  control.next('DELETE /rooms/r/browser-sessions/Office', REFUSED);
  await at(page, 'room-browser-end-all').click();
  await waitForText(page, 'end all 3 web authorizations');
  await answer(page, 'End all web access');
  await at(page, 'room-open-browsers').getByText('1 browser').waitFor();
  await at(page, 'room-browser-error').waitFor();
  expect(await at(page, 'room-browser-session').allInnerTexts()).toEqual([
    expect.stringContaining('Office'),
  ]);

  // The refusal has been used up, so this attempt succeeds. With no browser left, the entry that
  // opened the list goes away too.
  await button(page, 'End web access for Office').click();
  await at(page, 'room-browser-sheet').waitFor({ state: 'hidden' });
  expect(await at(page, 'room-open-browsers').count()).toBe(0);
});
