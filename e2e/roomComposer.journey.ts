import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { barChartPng } from '../local-service/demo/barChartPng';
import { at, phoneApp } from './support/app';
import { answer, button, sent, waitForText } from './support/shell';

const openApp = phoneApp();

const POST = 'POST /rooms/room_product/messages';

async function openRoom() {
  const path = '/room-workspace?roomId=room_product';
  const app = await openApp({ demo: true, signedIn: true, language: 'en', path });
  const input = at(app.page, 'room-input');
  await input.waitFor();
  const agent = app.control.roomMembers('room_product').find(({ binding }) => binding);
  return { ...app, input, agentId: agent?.id };
}

/**
 * Waits until the button is enabled. Otherwise Playwright would scroll to the button while it waits, and
 * that could swipe to another page of the room.
 */
async function pressSend(page: Page) {
  await expect.poll(() => at(page, 'room-send').isEnabled()).toBe(true);
  await at(page, 'room-send').click();
}

test('a person mentions an agent, allows sending data to it, and gets its answer', async () => {
  const { page, control, input, agentId } = await openRoom();
  await input.click();
  await page.keyboard.type('npm i @expo');
  await expect.poll(() => at(page, 'mention-search').inputValue()).toBe('expo');
  await page.keyboard.press('Escape');
  // Types while the list of members is still fading out.
  await page.keyboard.type('/cli @助手');
  await expect.poll(() => page.getByTestId(/^mention-member-/).count()).toBe(2);
  await at(page, `mention-member-${agentId}`).click();

  const keyboard = await page.context().newCDPSession(page);
  for (const text of ['k', 'ka', 'kan']) {
    const cursor = { selectionStart: text.length, selectionEnd: text.length };
    await keyboard.send('Input.imeSetComposition', { text, ...cursor });
  }
  await keyboard.send('Input.insertText', { text: '看看' });
  const written = 'npm i @expo/cli @代码助手 看看';
  expect(await input.inputValue()).toBe(written);

  await pressSend(page);
  await answer(page, 'Not now');
  expect([await input.inputValue(), sent(control, POST)]).toEqual([written, []]);

  await pressSend(page);
  await answer(page, 'Allow and send');
  await waitForText(page, '看过了，目前没有问题');
  expect(sent(control, POST)).toMatchObject([{ mentionMembershipIds: [agentId] }]);
  await expect.poll(() => input.inputValue()).toBe('');
});

test('a picture that was just sent is shown without loading it from the storage', async () => {
  const { page, control } = await openRoom();
  control.next('GET /rooms/*/download', { type: 'hang' }, 99);
  await at(page, 'room-plus').click();
  const chooser = page.waitForEvent('filechooser');
  await at(page, 'composer-menu-file').click();
  const buffer = barChartPng([1, 2], [79, 70, 229]);
  await (await chooser).setFiles([{ name: 'week.png', mimeType: 'image/png', buffer }]);
  await button(page, 'View image week.png').waitFor();
  await pressSend(page);
  await answer(page, 'Allow and send');
  const picture = at(page, 'room-image')
    .and(page.getByLabel(/week\.png/))
    .locator('img');
  const width = () => picture.evaluate((image: HTMLImageElement) => image.naturalWidth);
  await expect.poll(width).toBeGreaterThan(0);
});

test('a message that gets no answer can be recalled', async () => {
  const { page, control, input } = await openRoom();
  control.next(POST, { type: 'hang' });
  await input.fill('Back at five');
  await pressSend(page);
  await answer(page, 'Allow and send');
  await at(page, 'room-recall').click();
  await expect.poll(() => input.inputValue()).toBe('Back at five');
});

test('a message that was being sent is in the text field after a restart, and arrives only once', async () => {
  const { page, control, input, agentId } = await openRoom();
  await input.fill('Numbers for @');
  await at(page, `mention-member-${agentId}`).click();
  await at(page, 'mention-picker').waitFor({ state: 'detached' });

  await at(page, 'room-plus').click();
  const chooser = page.waitForEvent('filechooser');
  await at(page, 'composer-menu-file').click();
  await (await chooser).setFiles([
    { name: 'empty.txt', mimeType: 'text/plain', buffer: Buffer.alloc(0) },
    { name: 'week.png', mimeType: 'image/png', buffer: barChartPng([1, 2], [79, 70, 229]) },
  ]);
  await button(page, 'View image week.png').waitFor();

  control.next(POST, { type: 'hang' });
  await pressSend(page);
  await answer(page, 'Allow and send');
  await at(page, 'room-entered').getByText('Numbers for').waitFor();
  expect(await input.inputValue()).toBe('');

  await page.reload();
  await expect.poll(() => input.inputValue()).toBe('Numbers for @代码助手 ');
  // The upload of the empty file has failed, so the message is sent without this file.
  expect(await at(page, 'upload-card').count()).toBe(2);
  await at(page, 'upload-card').getByRole('button', { name: 'View image week.png' }).click();
  await at(page, 'image-gallery').locator('img[src*="/storage/"]').waitFor({ state: 'attached' });
  await answer(page, 'Close');

  await pressSend(page);
  await expect.poll(() => sent(control, POST).length).toBe(2);
  const [first, second] = sent(control, POST);
  expect(second).toEqual(first);
  expect(second).toMatchObject({ mentionMembershipIds: [agentId] });
  await page.getByTestId('room-message-text').getByText('Numbers for').waitFor();
  expect(
    control.roomMessages('room_product').filter(({ text }) => text.startsWith('Numbers')),
  ).toMatchObject([{ attachments: [{ name: 'week.png' }] }]);
});
