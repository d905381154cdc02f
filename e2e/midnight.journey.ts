import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { putClockAhead } from './support/clock';
import { transcript } from './support/conversation';

const openApp = phoneApp();
const MINUTE_MS = 60_000;
const oldYear = new Date().getFullYear();
const newYear = new Date(oldYear + 1, 0).getTime();

const MAP = {
  name: 'Map.pdf',
  mediaKind: 'file',
  mimeType: 'application/pdf',
  base64: '',
} as const;

/** Opens the app five minutes before the new year. */
const openOnLastEvening = (path: string, arrange: (control: Control) => void) =>
  openApp({
    path,
    language: 'en',
    signedIn: true,
    async arrange(control, page) {
      arrange(control);
      await page.addInitScript(putClockAhead, newYear - 5 * MINUTE_MS - Date.now());
    },
  });

/** While the device sleeps, its clock goes on, and timers stand still. */
const sleepUntilMorning = (page: Page) =>
  Promise.all(page.frames().map((frame) => frame.evaluate(putClockAhead, 480 * MINUTE_MS)));

const topOf = async (message: Locator) => Math.round((await message.boundingBox())?.y ?? 0);

test('on New Year’s morning, an open conversation and the list behind it no longer show times of today', async () => {
  const { page } = await openOnLastEvening(
    `/project?machineId=${HOME.machineId}&workDir=/code/atlas`,
    (control) =>
      control.addSession(
        { ...HOME, id: 'talk', title: 'Talk', workDir: '/code/atlas' },
        Array.from({ length: 100 }, (_, turn) => ({
          role: turn % 2 ? 'agent' : 'user',
          ts: newYear - (110 - Math.floor(turn / 2)) * MINUTE_MS,
          payload: `Message ${turn}`,
        })),
      ),
  );
  const row = at(page, 'session-row-talk');
  await row.getByText('22:59').waitFor();
  await row.click();
  const message = transcript(page).getByText('Message 90', { exact: true });
  await message.scrollIntoViewIfNeeded();
  await transcript(page).getByText('22:55', { exact: true }).waitFor();
  const top = await topOf(message);

  await sleepUntilMorning(page);
  await transcript(page).getByText(`${oldYear}/12/31 22:55`, { exact: true }).waitFor();
  expect(await topOf(message)).toBe(top);
  await page.goBack();
  await row.getByText('Yesterday', { exact: true }).waitFor();
});

test('on New Year’s morning, the messages of an open room are from yesterday, and a file has expired', async () => {
  const { page } = await openOnLastEvening('/room-workspace?roomId=team', (control) => {
    control.addRoom(control.signIn().user.id, { id: 'team', name: 'Team' });
    for (let minutes = 300; minutes >= 10; minutes -= 10) {
      const { attachments } = control.addRoomMessage('team', 'Maya', `${minutes} minutes to go`, {
        createdAt: new Date(newYear - minutes * MINUTE_MS).toISOString(),
        files: minutes === 40 ? [MAP] : [],
      });
      for (const file of attachments) file.expiresAt = new Date(newYear + MINUTE_MS).toISOString();
    }
  });
  const messages = at(page, 'room-messages');
  const message = messages.getByText('30 minutes to go', { exact: true });
  await messages.getByText('23:30', { exact: true }).waitFor();
  await messages.getByText('Map.pdf').waitFor();
  const top = await topOf(message);
  await sleepUntilMorning(page);
  await messages.getByText('Yesterday 23:30', { exact: true }).waitFor();
  await at(page, 'room-attachment-expired').waitFor();
  expect(await topOf(message)).toBe(top);
});
