/*
 * Makes browser storage fail in several ways and checks that chatting goes on and that the notice
 * appears only when it should. The first test runs every combination of surface and trouble: a
 * function from `troubles` starts the failure and returns the function that ends it, so the test
 * body can treat both alike. The other two cover a full localStorage, which shows no notice, and a
 * page without HTTPS, where the notice gives the cause.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, surfaceApp } from './support/app';
import { addTalk, CONSENTED, transcript } from './support/conversation';

const surfaces = { phone: surfaceApp('phone'), desktop: surfaceApp('desktop') };
const signedIn = { signedIn: true, language: 'en', stored: CONSENTED, path: '/chat/talk' } as const;

/** Each function makes the site's storage fail, and returns a function that ends the trouble. */
const troubles = {
  // With a quota of one byte, new writes fail. Sending the command again without `quotaSize` lifts
  // the limit.
  async 'a full disk'(page: Page) {
    const devtools = await page.context().newCDPSession(page);
    const { origin } = new URL(page.url());
    await devtools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
    return () => devtools.send('Storage.overrideQuotaForOrigin', { origin });
  },
  // Takes the stored files away under the open page. There is no setting to undo here, so the
  // trouble ends with a reload.
  async 'cleared site data'(page: Page) {
    const devtools = await page.context().newCDPSession(page);
    const { origin } = new URL(page.url());
    await devtools.send('Storage.clearDataForOrigin', { origin, storageTypes: 'file_systems' });
    return () => page.reload();
  },
};

const notice = (page: Page) => at(page, 'saving-notice');

const addAnswer = (control: Control, text: string) =>
  control.addMessage('talk', { id: text, ts: Date.now(), payload: text });

/**
 * Two surfaces times two troubles give four cases, from phone with a full disk to desktop with
 * cleared site data.
 */
const cases = (['phone', 'desktop'] as const).flatMap((surface) =>
  (Object.keys(troubles) as (keyof typeof troubles)[]).map((trouble) => ({ surface, trouble })),
);

test.each(cases)(
  '$surface, $trouble: new answers are still shown, with a notice until data can be stored again',
  async ({ surface, trouble }) => {
    const { page, control } = await surfaces[surface]({
      ...signedIn,
      isPrivate: true,
      arrange: (control) => addTalk(control, 3),
    });
    const seeInTranscript = (text: string) =>
      transcript(page).getByText(text, { exact: true }).waitFor();
    await seeInTranscript('Answer 3');
    const end = await troubles[trouble](page);
    addAnswer(control, 'While nothing is saved');
    await seeInTranscript('While nothing is saved');
    await notice(page).waitFor();
    // The reply is scripted before the question is sent, because it may be wanted at once.
    control.scriptReply(HOME.machineId, [{ do: 'say', text: 'Heard' }]);
    await at(page, 'chat-input').fill('Can you hear me?');
    await at(page, 'chat-send').click();
    await seeInTranscript('Heard');
    // The quota outlasts a reload, so the notice has to come back. For cleared site data, a reload
    // is already the end of the trouble.
    if (trouble === 'a full disk') {
      await page.reload();
      await seeInTranscript('Heard');
      await notice(page).waitFor();
    }

    await end();
    // After a full disk nothing is clicked or reloaded, so the app has to discover by itself that
    // it can store again. That may take a while.
    await notice(page).waitFor({ state: 'hidden', timeout: 40_000 });
    await seeInTranscript('Heard');
    await page.reload();
    await seeInTranscript('While nothing is saved');
    await seeInTranscript('Heard');
    expect(await notice(page).count()).toBe(0);
  },
);

test('a full localStorage stops neither typing nor sending', async () => {
  const { page, control } = await surfaces.phone({
    ...signedIn,
    arrange: (control) => addTalk(control, 1),
  });
  await transcript(page).getByText('Answer 1').waitFor();
  await page.evaluate(() => {
    // Fills the storage by trying ever smaller pieces, each under its own key, and skipping those
    // that do not fit. With about 5 million characters free, 8,388,608 fails, 4,194,304 fits, the
    // next two fail and 524,288 fits, and so on down to a single character.
    for (let size = 2 ** 23; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`file ${size}`, 'x'.repeat(size));
      } catch {}
    }
  });
  await at(page, 'chat-input').fill('Is there room?');
  // Only the copy in IndexedDB can be written, which takes a moment.
  await page.waitForTimeout(1000);
  await page.reload();
  await expect.poll(() => at(page, 'chat-input').inputValue()).toBe('Is there room?');
  await at(page, 'chat-send').click();
  // The whole list is compared, so a text sent twice would fail as well.
  await expect
    .poll(() => control.received('talk').map(({ text }) => text))
    .toEqual(['Is there room?']);
  expect(await notice(page).count()).toBe(0);
});

test('on a desktop that was loaded without HTTPS, the notice names the reason', async () => {
  const { page, url } = await surfaces.desktop({ ...signedIn, isPrivate: true });
  // Only pages of this computer get files without HTTPS, so the app is loaded from another address.
  const elsewhere = 'http://10.0.0.1';
  // The files still come from the local server, and just the address seen by the browser changes.
  // A plain HTTP origin other than this computer is no secure context, and browsers withhold some
  // storage features there. The route has to be in place before the page is opened.
  await page.route(`${elsewhere}/**`, async (route) => {
    const file = await route.fetch({ url: route.request().url().replace(elsewhere, url) });
    await route.fulfill({ response: file });
  });
  await page.goto(elsewhere);
  await notice(page).getByText('does not use HTTPS').waitFor();
});
