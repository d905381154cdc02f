import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, surfaceApp } from './support/app';
import { CONSENTED, openLaunchPanel, transcript } from './support/conversation';
import { recordChanges, recordedChanges } from './support/recordChanges';
import { button } from './support/shell';

const openDesktop = surfaceApp('desktop');
const openPhone = surfaceApp('phone');

/**
 * All cases in which the app has to renew its token. With code 4001 the relay refuses a token, and 1006
 * stands for a broken connection.
 */
const renewals: [string, (control: Control) => unknown][] = [
  [
    'an expired token',
    (control) => {
      control.expireAccessTokens();
      control.closeSockets(4001);
    },
  ],
  [
    'a valid token that the relay refuses twice',
    async (control) => {
      control.closeSockets(4001);
      await expect.poll(() => control.requests('relay.open').length).toBe(1);
      control.closeSockets(4001);
    },
  ],
  [
    'an expired token after the connection broke',
    (control) => {
      control.expireAccessTokens();
      control.closeSockets(1006);
    },
  ],
];

/** Returns what changes on the page during each kind of renewal, once the app has settled. */
async function changesThrough(page: Page, control: Control): Promise<string[]> {
  await recordChanges(page);
  do await pause(3000);
  while ((await recordedChanges(page)).length > 0);
  const found: string[] = [];
  for (const [name, renew] of renewals) {
    control.clearRequests();
    await renew(control);
    await expect.poll(() => control.requests('GET /projects').length).toBeGreaterThan(0);
    await pause(700);
    for (const change of await recordedChanges(page)) found.push(`${name}: ${change}`);
  }
  return found;
}

const account = { signedIn: true, demo: true, language: 'en', stored: CONSENTED } as const;

/** On a busy computer, each of these journeys takes long. */
const PATIENTLY = { timeout: 240_000 };

test(
  'renewing the sign-in changes nothing on the desktop, whatever is open',
  PATIENTLY,
  async () => {
    const { page, control } = await openDesktop({ ...account, path: '/chat/sess_signups' });
    await transcript(page).getByText('signups.svg').first().waitFor();
    await at(page, 'chat-input').fill('Half a sen');
    await at(page, 'desktop-model').click();
    await at(page, 'desktop-model-search').waitFor();
    expect(await changesThrough(page, control), 'a chat').toEqual([]);
    await page.keyboard.press('Escape');
    expect(await at(page, 'chat-input').inputValue()).toBe('Half a sen');

    await page.getByText('2.0 发布').first().click();
    await at(page, 'desktop-room-message-input').fill('Look at ');
    await page.keyboard.type('@文');
    await at(page, 'desktop-room-mention-popover').waitFor();
    expect(await changesThrough(page, control), 'a room').toEqual([]);
    await page.keyboard.press('Escape');

    await button(page, 'Project Files').first().click();
    await page.getByRole('button', { name: 'README.md', exact: true }).press('Enter');
    await at(page, 'project-file-preview-panel').getByRole('heading').first().waitFor();

    await button(page, 'Create project').first().press('Enter');
    const folder = at(page, 'desktop-create-project-work-dir');
    await expect.poll(() => at(page, 'desktop-create-project-submit').isEnabled()).toBe(true);
    await folder.fill('~/my-folder');
    expect(await changesThrough(page, control)).toEqual([]);
    await page.keyboard.press('Escape');

    await button(page, 'Start new chat').first().press('Enter');
    const agents = at(page, 'desktop-launch-agents').getByRole('radio');
    await agents.last().click();
    expect(await changesThrough(page, control)).toEqual([]);
    await page.keyboard.press('Escape');

    // The machine has ended the app's lease of the project's files. The app finds the folder again by its name.
    control.endProjectLeases(HOME.machineId);
    await page.getByRole('button', { name: 'src', exact: true }).press('Enter');
    await page.getByRole('button', { name: 'login.ts', exact: true }).waitFor();
  },
);

test('renewing the sign-in changes nothing on the phone', async () => {
  const { page, control } = await openPhone(account);
  await at(page, 'root-tab-projects').click();
  await page.getByText('atlas-web').filter({ visible: true }).first().click();
  await page
    .getByTestId(/^session-row-/)
    .first()
    .waitFor();
  await openLaunchPanel(page);
  await at(page, 'project-inline-launch-panel').getByRole('radio').last().click();
  expect(await changesThrough(page, control)).toEqual([]);

  await at(page, 'project-launch-button').click();
  await at(page, 'chat-input').fill('Half a sen');
  expect(await changesThrough(page, control)).toEqual([]);
});
