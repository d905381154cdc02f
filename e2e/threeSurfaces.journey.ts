/*
 * Plays one long story across three apps that share a service: a phone and a desktop with the same
 * account, and a guest in a browser. The phone pairs a machine, starts a session and approves a
 * file, and the desktop then continues that session. Next, the phone creates a room with an agent
 * and copies an invitation, through which the guest signs in and writes to the agent. The steps
 * build on each other, since the session id, the link and the room come from earlier ones. The
 * test ends by comparing what all three show.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { barChartPng } from '../local-service/demo/barChartPng';
import { HOME_AGENTS } from '../local-service/demo/installedAgents';
import { HOME } from '../local-service/server';
import { at, surfaceApp } from './support/app';
import { CONSENTED, openLaunchPanel, say, transcript } from './support/conversation';
import { answer, button, goBack, waitForScreen } from './support/shell';

const openPhone = surfaceApp('phone');
const openDesktop = surfaceApp('desktop');
const openBrowser = surfaceApp('browser');

const CODE = 'vt-abcd-efgh-ijkl';
/**
 * The Chinese text makes the comparison after the download fail if the file's UTF-8 is damaged on
 * the way.
 */
const REPORT = '# Sign-ups\n\n更多的人。\n';
const REPLY = 'I had a look, and all is well so far.';

async function attachPicture(page: Page): Promise<void> {
  await at(page, 'composer-plus').click();
  // The wait has to begin before the click, because the event could otherwise pass unnoticed. It
  // is awaited later, when the click has been made.
  const chooser = page.waitForEvent('filechooser');
  await at(page, 'composer-menu-media').click();
  const buffer = barChartPng([40, 58, 114], [37, 99, 235]);
  await (await chooser).setFiles({ name: 'chart.png', mimeType: 'image/png', buffer });
}

async function download(page: Page): Promise<string> {
  // As with the file chooser, the test listens before it clicks.
  const saved = page.waitForEvent('download');
  await at(page, 'preview-download').click();
  return readFile(await (await saved).path(), 'utf8');
}

/** Three apps take longer than one, above all on a busy computer. */
const PATIENTLY = { timeout: 240_000 };

test(
  'a phone, a desktop and a guest in a browser work with the same agents',
  PATIENTLY,
  async () => {
    // The browser app opens first, and its `service` is handed to the other two through `account`.
    // `control` therefore acts on the data of all three.
    const { page: guest, service, control } = await openBrowser({ language: 'en' });
    control.addUnpairedMachine(CODE, { id: 'studio', name: 'Studio', ...HOME_AGENTS });
    control.addAgent(
      HOME.userId,
      { displayName: 'Scout', machineId: HOME.machineId, runtimeAdapter: 'claude', workDir: '~' },
      'scout',
    );
    const account = { service, signedIn: true, language: 'en' } as const;

    // On the phone, the person adds a machine and a project, and starts a session with a picture.
    const { page: phone } = await openPhone({ ...account, path: '/create-project' });
    await at(phone, 'create-project-add-machine').click();
    await at(phone, 'add-machine-pair-code').fill(CODE);
    await at(phone, 'add-machine-pair-submit').click();
    await at(phone, 'machine-picker-studio').getByTestId('machine-picker-create').click();
    await waitForScreen(phone, 'project');
    await openLaunchPanel(phone);
    await at(phone, 'project-launch-button').click();
    await phone.waitForURL(/\/chat\/sess_/);
    // The id is the last part of the path, so `/chat/sess_1` gives `sess_1`. The desktop uses it
    // to open the same session.
    const sessionId = phone.url().split('/').at(-1) ?? '';

    // The reply has to be set before the message is sent. The steps under `allowed` belong to the
    // permission: the file is written and the closing text is said once the person agrees.
    control.scriptReply('studio', [
      {
        do: 'ask',
        title: 'Write a file?',
        content: '',
        allowed: [
          {
            do: 'tool',
            name: 'write_file',
            result: 'written',
            writes: { path: 'report.md', content: REPORT },
          },
          { do: 'say', text: 'It is all in `report.md`.' },
        ],
      },
    ]);
    await attachPicture(phone);
    // The message is sent after the card of the upload has appeared, so that the picture is part
    // of it.
    await at(phone, 'upload-card').waitFor();
    await say(phone, 'What does this chart say?');
    // Two different questions follow each other: the consent to connect, and then the agent's
    // request to write the file. The desktop opens with `CONSENTED` stored, and there the test
    // answers no such question.
    await button(phone, 'Allow and connect').click();
    await at(phone, 'acp-permission-allow_once').click();
    await transcript(phone).getByText('It is all in').getByText('report.md').click();
    expect(await download(phone)).toBe(REPORT);
    // Leaves the preview that the click on `report.md` opened.
    await phone.goBack();

    const { page: desktop } = await openDesktop({
      ...account,
      stored: CONSENTED,
      path: `/chat/${sessionId}`,
    });
    await transcript(desktop).getByText('It is all in').waitFor();
    await transcript(desktop).locator('img.attachment-thumb').waitFor();
    control.scriptReply('studio', [{ do: 'say', text: 'Three times as many.' }]);
    await say(desktop, 'And in a word?');
    for (const page of [phone, desktop]) {
      await transcript(page).getByText('Three times as many.').waitFor();
      // The desktop sent this message and the phone received it. Both have to show it exactly
      // once.
      expect(await transcript(page).getByText('And in a word?').count()).toBe(1);
    }

    // On the phone, the person creates a room with an agent, and copies an invitation for a guest.
    await goBack(phone);
    await at(phone, 'root-tab-rooms').click();
    await at(phone, 'rooms-create').click();
    await at(phone, 'room-create-input').fill('Numbers');
    await at(phone, 'room-create-input').press('Enter');
    await waitForScreen(phone, 'room');
    await at(phone, 'room-details').click();
    await at(phone, 'my-agents-add').click();
    await at(phone, 'agent-choice-scout').click();
    await button(phone, 'Add 1 Agent').click();
    await at(phone, 'my-agents').getByText('Scout').waitFor();
    await button(phone, 'Share group').click();
    await button(phone, 'Copy invitation').click();
    const copied = () => phone.evaluate(() => navigator.clipboard.readText());
    // The clipboard may be filled a moment after the click, so the test asks until the link is
    // there.
    await expect.poll(copied).toContain('/spaces/');
    // The copied text may hold more than the address. The pattern takes everything from `http` up
    // to the next white space.
    const link = /http\S+/.exec(await copied())?.[0] ?? '';
    await goBack(phone);
    await goBack(phone);

    await guest.goto(link);
    await at(guest, 'phone-input').fill('13700001111');
    await at(guest, 'code-input').fill('123456');
    await at(guest, 'login-btn').click();
    await at(guest, 'nickname-input').fill('Ann');
    await at(guest, 'nickname-save').click();
    await at(guest, 'room-input').click();
    await guest.keyboard.type('@');
    await at(guest, 'mention-search').pressSequentially('Sco');
    await guest.keyboard.press('Enter');
    await guest.keyboard.type('are you there?');
    // Enter picked the agent and closed the search for mentions. The test waits for the whole
    // text, because the next Enter sends whatever the input holds.
    await expect.poll(() => at(guest, 'room-input').inputValue()).toBe('@Scout are you there?');
    await guest.keyboard.press('Enter');
    await answer(guest, 'Allow and send');

    await desktop.getByText('Numbers').first().click();
    const rooms = [
      at(phone, 'room-conversation'),
      at(desktop, 'desktop-room-public-messages'),
      at(guest, 'room-messages'),
    ];
    // `first()` lets the wait succeed even if the reply is there twice, since a locator with
    // several matches would throw. The next line then counts the copies.
    for (const room of rooms) await room.getByText(REPLY).first().waitFor();
    for (const room of rooms) expect(await room.getByText(REPLY).count()).toBe(1);
  },
);
