/*
 * Walks through the settings of a signed-in person: profile, devices, deletion of the account,
 * versions, appearance, permissions and contact. `openSettings` opens them with shared defaults,
 * and each test then changes something on the page or in the service through `control`. Many
 * checks follow a reload or a return to the page, to show what was kept or fetched again. Where
 * timing matters, a request is held in a route until the test releases it.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { addSession, answer, goBack, waitForScreen } from './support/shell';
import type { Opening } from './support/stage';

const openApp = phoneApp();
/**
 * The caller's options are spread last, so they win over these defaults, the path included.
 * Without an argument, nothing is added.
 */
const openSettings = (opening?: Opening) =>
  openApp({ signedIn: true, language: 'en', path: '/profile', ...opening });

const waitForTextIn = (page: Page, id: string, text: string) =>
  at(page, id).getByText(text).waitFor();

/** A PNG with a green square in the middle, and red margins. */
const picture = async (page: Page, width: number, height: number) => {
  // The function runs in the browser, where it sees none of the variables out here. `evaluate`
  // passes a single argument, so both numbers travel in one array.
  const base64 = await page.evaluate(
    ([width = 0, height = 0]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      const drawing = canvas.getContext('2d') as CanvasRenderingContext2D;
      drawing.fillStyle = '#f00';
      drawing.fillRect(0, 0, width, height);
      drawing.fillStyle = '#0f0';
      // The square is as high as the picture and centred. At 3000 by 2000 it runs from x = 500 to
      // 2500 and leaves 500 red pixels on each side. This needs a width of at least the height.
      drawing.fillRect((width - height) / 2, 0, height, height);
      return canvas.toDataURL().split(',')[1] ?? '';
    },
    [width, height],
  );
  return Buffer.from(base64, 'base64');
};

test('a person changes nickname and picture', async () => {
  const { page, control } = await openSettings();
  await at(page, 'profile-nickname').click();
  await at(page, 'nickname-dialog-input').selectText();
  // One character more than the 40 that are kept.
  await page.keyboard.insertText('林'.repeat(41));
  // Fails the first attempt. The dialog has to keep the text, because the second confirmation
  // sends it without typing.
  control.next('PATCH /auth/me', { type: 'refuse' });
  await at(page, 'nickname-dialog-confirm').click();
  await page.getByText('Could not save nickname.').waitFor();
  await answer(page, 'OK');
  await at(page, 'nickname-dialog-confirm').click();
  await at(page, 'nickname-dialog').waitFor({ state: 'hidden' });
  await page.reload();
  // Exactly 40 characters: the lookahead rejects a 41st.
  expect(await at(page, 'profile-nickname').innerText()).toMatch(/^林{40}(?!林)/);

  async function choose(buffer: Buffer) {
    const chooser = page.waitForEvent('filechooser');
    await at(page, 'profile-avatar').click();
    await (await chooser).setFiles({ name: 'me.png', mimeType: 'image/png', buffer });
  }
  // Reads back the picture that the page really shows: its format from the first two bytes, which
  // are FF D8 in a JPEG, then its size and whether any red margin is left.
  const shown = () =>
    at(page, 'profile-avatar')
      .locator('img')
      .evaluate(async ({ src }: HTMLImageElement) => {
        const blob = await (await fetch(src)).blob();
        const [first, second] = new Uint8Array(await blob.arrayBuffer());
        const image = await createImageBitmap(blob);
        const drawing = new OffscreenCanvas(image.width, image.height).getContext('2d');
        drawing?.drawImage(image, 0, 0);
        // One row of pixels is enough, because the red margins run from top to bottom.
        const { data = [] } = drawing?.getImageData(0, 0, image.width, 1) ?? {};
        // Pixels take four values each, with red first, so every fourth value counts. The
        // threshold of 60 allows for small colour errors from JPEG compression, while a margin
        // would be near 255.
        const hasRed = [...data].some((value, index) => index % 4 === 0 && value > 60);
        return {
          isJpeg: first === 0xff && second === 0xd8,
          hasRed,
          size: [image.width, image.height],
        };
      });
  // The first picture is cropped to 2000 by 2000 and reduced to 1024. The second is cropped to 600
  // by 600 and must not be enlarged.
  for (const [width, height, side] of [
    [3000, 2000, 1024],
    [800, 600, 600],
  ] as const) {
    await choose(await picture(page, width, height));
    await expect.poll(shown).toEqual({ isJpeg: true, hasRed: false, size: [side, side] });
  }
  // These bytes cannot be decoded, so the upload fails and the previous picture of 600 by 600 must
  // remain.
  await choose(Buffer.from('no picture'));
  await page.getByText('Could not upload this photo.').waitFor();
  expect((await shown()).size).toEqual([600, 600]);
});

test('the number of signed-in devices is shown without the service, and another device is signed out', async () => {
  const { page, control, service } = await openSettings();
  await waitForTextIn(page, 'settings-devices', '1');
  // The second browser signs in to the same service, which makes two devices. The first page is
  // expected to show the new number after a visit to another screen.
  const other = await openSettings({ service });
  await waitForTextIn(other.page, 'settings-devices', '2');
  await at(page, 'settings-general').click();
  await waitForScreen(page, 'general-settings');
  const asked: string[] = [];
  // Recording starts while the general settings are open, so it catches what the return to the
  // profile requests.
  page.on('request', (request) =>
    asked.push(`${request.method()} ${new URL(request.url()).pathname}`),
  );
  await goBack(page);
  await waitForTextIn(page, 'settings-devices', '2');
  // The two calls may go out in either order, so they are sorted. A repeated one would make the
  // list longer.
  expect(asked.filter((call) => call.startsWith('GET /auth/')).sort()).toEqual([
    'GET /auth/devices',
    'GET /auth/me',
  ]);
  await expect.poll(() => asked).toContain('GET /machines');

  // Every GET fails from here on, so after the reload the name and the number have to come from
  // what the browser stored.
  control.next('GET *', { type: 'refuse', status: 503 }, Infinity);
  await page.reload();
  await waitForTextIn(page, 'profile-nickname', '林晓');
  await waitForTextIn(page, 'settings-devices', '2');
  await at(page, 'settings-devices').click();
  await page.getByText('Unable to load signed-in devices.').waitFor();
  control.clearFaults();
  await page.getByRole('button', { name: 'Retry' }).click();
  await waitForTextIn(page, 'device-row', 'Current');
  await at(page, 'device-row').getByRole('button', { name: 'Sign Out' }).click();
  await answer(page, 'Confirm');
  // The other browser goes back to the sign-in form by itself, since nothing is done on its page.
  await at(other.page, 'phone-input').waitFor();
  await waitForTextIn(page, 'settings-devices', '1');
  expect(control.requests('DELETE /auth/devices/*')).toHaveLength(1);
});

test('deleting the account needs two confirmations, and its screen cannot be left meanwhile', async () => {
  const { page, control } = await openSettings();
  await waitForTextIn(page, 'settings-devices', '1');
  await at(page, 'settings-account').click();
  await at(page, 'delete-account').click();
  await answer(page, 'Confirm');
  await page.getByText('Delete permanently?').waitFor();
  // After the first confirmation, nothing may have been deleted yet.
  expect(control.requests('DELETE *')).toEqual([]);
  // Holds the deletion: the promise resolves when the request goes out, with a function that lets
  // it continue. The route has to exist before the second confirmation is pressed.
  const requested = new Promise<() => Promise<void>>((resolve) =>
    page.route('**/auth/account', (route) => resolve(() => route.continue())),
  );
  await answer(page, 'Delete account');
  const send = await requested;
  // The request is still held. Neither Escape nor a click on the progress display may lead away
  // from the screen.
  await page.keyboard.press('Escape');
  await at(page, 'account-deletion-progress').click();
  await send();
  await page.waitForURL(/\/login$/);
  const kept = await page.evaluate(() => Object.keys(localStorage));
  expect(kept.filter((key) => /auth|devices/.test(key))).toEqual([]);
});

test('the settings show a dot for a newer installer and for an old machine, and say when the service refuses this version', async () => {
  const { page, control, service } = await openSettings({
    arrange: (control) =>
      control.setDownloadManifest({
        version: '1.1.0',
        platforms: { android: { version: '1.1.0' } },
      }),
  });
  await waitForTextIn(page, 'settings-version', 'Update Available');
  await at(page, 'version-dot').waitFor();
  await page.getByRole('tab', { name: 'Settings Update Available' }).waitFor();
  await at(page, 'settings-version').click();
  // Listens on the whole context and not just this page, because the download may open in another
  // one. As with any event, the wait starts before the click.
  const popup = page.context().waitForEvent('request', (request) => request.isNavigationRequest());
  await at(page, 'update-download').click();
  expect((await popup).url()).toBe(`${service.url}/download/android`);

  expect(await at(page, 'machines-dot').count()).toBe(0);
  // The machine is added while the settings are open. Leaving and coming back makes the page load
  // the machines again, as the devices test shows, and then the dot can appear.
  control.addMachine(HOME.userId, { id: 'old', cliVersion: '0.2.74' });
  await at(page, 'settings-general').click();
  await goBack(page);
  await at(page, 'machines-dot').waitFor();
  control.closeSockets(4406, 'APP_BUILD_TOO_OLD');
  await waitForTextIn(page, 'settings-version', 'Update Required');
});

test('theme, language and text size change at once and stay', async () => {
  const { page, url } = await openSettings({
    path: '/general-settings',
    arrange: (control) => addSession(control),
  });
  // Each click moves on to the next theme, so two clicks give Light and then Dark.
  for (const theme of ['Light', 'Dark']) {
    await at(page, 'settings-theme').click();
    await waitForTextIn(page, 'settings-theme', theme);
  }
  // One click changes the language from English to Chinese, which is why the texts below are
  // Chinese: 暗色 is the Dark chosen above, and 大 is large.
  await at(page, 'settings-language').click();
  await at(page, 'settings-chat-font-size').click();
  await at(page, 'chat-font-large').click();
  const question = page.getByText('看看今天的进展。');
  expect(await question.evaluate((text) => getComputedStyle(text).font)).toContain('19px / 28px');
  await goBack(page);
  await waitForScreen(page, 'general-settings');
  await page.reload();
  await waitForTextIn(page, 'settings-theme', '暗色');
  await waitForTextIn(page, 'settings-chat-font-size', '大');
  // Replies are drawn in an iframe, whose document does not inherit the page's styles. The font
  // size therefore has to be checked there separately.
  await page.goto(`${url}/chat/s1`);
  const reply = page.frameLocator('iframe').getByText('Done.');
  const font = () => reply.evaluate((text) => getComputedStyle(text).font);
  await expect.poll(font).toContain('19px / 28px');
});

test('permissions are withdrawn, the QR code for contact is saved and the support room is joined', async () => {
  const CONSENTS = 'vantorel:ai-data-consent:v1';
  const other = { personal: 1 };
  // Consents are stored by user id. Withdrawing must remove the whole entry of this person and
  // leave that of `other` as it was.
  const consents = { [HOME.userId]: { personal: 1, voice: 1 }, other };
  const { page } = await openSettings({ stored: { [CONSENTS]: JSON.stringify(consents) } });
  await at(page, 'settings-consent').click();
  await answer(page, 'Withdraw permissions');
  await answer(page, 'OK');
  expect(await page.evaluate((key) => localStorage.getItem(key), CONSENTS)).toBe(
    JSON.stringify({ other }),
  );

  await at(page, 'settings-contact').click();
  const download = page.waitForEvent('download');
  await at(page, 'contact-save-qr').click();
  const saved = readFileSync(await (await download).path());
  // Compares byte for byte, so the saved file must be the original picture and not a newly encoded
  // one.
  expect(saved.equals(readFileSync('src/settings/contact/contact-qr.jpg'))).toBe(true);
  await page.getByText('Saved').waitFor();

  // A person who closes this page while joining stays on the settings, even when the room has been joined.
  const joined = new Promise<() => Promise<void>>((resolve) =>
    page.route('**/native/join', (route) => resolve(() => route.continue()), { times: 1 }),
  );
  await at(page, 'contact-join').click();
  const send = await joined;
  await page.getByRole('button', { name: 'Close', exact: true }).click();
  // Waits for the answer to arrive in full before looking at the page. Checked any earlier, the
  // address would prove nothing, because a late answer could still open the room.
  const answered = page.waitForResponse('**/native/join');
  await send();
  await (await answered).finished();
  await at(page, 'settings-contact').click();
  await page.getByText('Join the Vantorel official group').waitFor();
  expect(new URL(page.url()).pathname).toBe('/profile');

  // The route above applied once, so this second attempt is not held and leads into the room.
  await at(page, 'contact-join').click();
  await page.waitForURL(/room-workspace\?roomId=room_official/);
  await at(page, 'contact-join').waitFor({ state: 'hidden' });
});

test('after a person has left the invitation of a room, the phone still gets events of the service', async () => {
  const { page, control } = await openSettings();
  // With approval required, joining leads to the invitation page instead of the room. The returned
  // token is compared with the one in the address.
  const { inviteToken } = control.setOfficialRoomPolicy('approval');
  // The connection has to be open before the invitation is visited, and exactly once.
  await expect.poll(() => control.requests('relay.open')).toHaveLength(1);
  await at(page, 'settings-contact').click();
  await at(page, 'contact-join').click();
  await waitForScreen(page, 'room-join');
  expect(new URL(page.url()).searchParams.get('invite')).toBe(inviteToken);
  await goBack(page);
  await waitForScreen(page, 'settings');
  // The closing itself is the event under test. If leaving the invitation had cut the phone off
  // from the service, the required update would not show up.
  control.closeSockets(4406, 'APP_BUILD_TOO_OLD');
  await waitForTextIn(page, 'settings-version', 'Update Required');
});
