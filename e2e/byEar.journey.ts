import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { HOME } from '../local-service/server';
import { surfaceApp } from './support/app';

// People who hear the app depend on roles, names and announcements. These journeys use nothing else.

const openPhone = surfaceApp('phone');
const openBrowser = surfaceApp('browser');

const press = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true }).click();
const write = (page: Page, field: string, text: string) =>
  page.getByRole('textbox', { name: field }).fill(text);
const hears = (page: Page, text: string) =>
  page.getByRole('status').filter({ hasText: text }).waitFor({ state: 'attached' });

async function signIn(page: Page, phone: string): Promise<void> {
  await write(page, 'Phone number', phone);
  await write(page, 'Verification code', '123456');
  await press(page, 'Login');
}

test('a person signs in, asks an agent, hears its answer, allows a command and signs out', async () => {
  const { page, control } = await openPhone({
    language: 'en',
    demo: true,
    demoFollowsLanguage: true,
  });
  await signIn(page, '13800138000');
  await page.getByRole('tab', { name: 'Projects' }).click();
  await press(page, 'atlas-web');
  await press(page, /^Phone numbers with blanks/);

  const conversation = page.getByTitle('Chat').filter({ visible: true }).contentFrame();
  const said = (name: string) => conversation.getByRole('article', { name, exact: true }).last();
  control.scriptReply(HOME.machineId, [{ do: 'say', text: 'They **pass**, all twelve of them.' }]);
  await write(page, 'Type a message…', 'Do the tests pass?');
  await press(page, 'Send');
  await press(page.getByRole('dialog'), 'Allow and connect');
  await hears(page, 'Claude answered: They pass, all twelve of them.');
  expect(await said('Me').innerText()).toContain('Do the tests pass?');
  expect(await said('Claude').innerText()).toContain('all twelve');

  const asks = { do: 'ask', title: 'Run a command?', content: 'npm publish' } as const;
  control.scriptReply(HOME.machineId, [{ ...asks, allowed: [{ do: 'say', text: 'Published.' }] }]);
  await write(page, 'Type a message…', 'Publish it');
  await press(page, 'Send');
  await hears(page, 'npm publish');
  await press(page, 'Allow');
  await hears(page, 'Claude answered: Published.');

  await press(page, 'Back');
  await press(page, 'Back');
  await page.getByRole('tab', { name: 'Settings' }).click();
  await press(page, 'Account');
  await press(page, 'Logout');
  await press(page.getByRole('dialog'), 'Logout');
  await page.getByRole('heading', { name: 'Welcome' }).waitFor();
});

test('a guest signs in to a room, hears who has written each message and what is new, writes and logs out', async () => {
  const { page, control } = await openBrowser({
    language: 'en',
    demo: true,
    demoFollowsLanguage: true,
    path: '/spaces/room_product',
  });
  await signIn(page, '13900000001');
  const said = (name: string) => page.getByRole('article', { name, exact: true }).last();
  await said('Ian Zhou').waitFor();
  await write(page, 'Send as “Noah Chen”…', 'Good morning');
  await press(page, 'Send');
  await press(page.getByRole('dialog'), 'Allow and send');
  await expect.poll(() => said('Me').innerText()).toContain('Good morning');

  control.addRoomMessage('room_product', 'Ian Zhou', 'Good morning to you');
  await hears(page, 'Ian Zhou: Good morning to you');
  await press(page, 'More');
  await press(page.getByRole('dialog'), 'Log out of this group on web');
  await page.getByRole('heading', { name: 'Sign in to “Product”' }).waitFor();
});
