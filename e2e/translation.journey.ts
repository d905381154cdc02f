import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { HOME } from '../local-service/server';
import { at, surfaceApp } from './support/app';
import { openChatWithFiles, pressFileBrowser } from './support/chatWithFiles';
import { addTalk, CONSENTED, say } from './support/conversation';
import { openAddress } from './support/shell';

const openPhone = surfaceApp('phone');
const openDesktop = surfaceApp('desktop');

/** Does what a browser does that translates the page: replaces each text, also later ones, by an element. */
const translate = (page: Page) =>
  page.evaluate(() => {
    const leftOut = 'font, script, style, textarea, [translate=no]';
    const replaceTexts = () => {
      const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
      const texts: Text[] = [];
      while (walker.nextNode()) texts.push(walker.currentNode as Text);
      for (const text of texts) {
        if (text.parentElement?.closest(leftOut) || !/\p{L}/u.test(text.data)) continue;
        const translation = document.createElement('font');
        translation.textContent = text.data;
        text.replaceWith(translation);
      }
    };
    replaceTexts();
    const changes = { subtree: true, childList: true, characterData: true };
    new MutationObserver(replaceTexts).observe(document.body, changes);
  });

test('in a translated page, a person writes to an agent, whose question shows its new words when it changes', async () => {
  const { page, control } = await openPhone({
    path: `/project?machineId=${HOME.machineId}&workDir=/code/atlas`,
    language: 'en',
    signedIn: true,
    stored: CONSENTED,
    arrange: (control) => addTalk(control, 1),
  });
  const row = page.getByTestId('session-row-talk');
  await row.getByText('Answer 1').waitFor();
  await translate(page);
  await row.click();
  // From the first letter on, the list behind the chat shows a draft.
  await at(page, 'chat-input').fill('G');
  await row.getByText('[Draft]').waitFor({ state: 'attached' });

  control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'Test it?', content: 'npm test' }]);
  await say(page, 'Go');
  const question = at(page, 'acp-permission-notice');
  await question.getByText('npm test').waitFor();
  const title = question.getByText('Test it?');
  const titleParent = await title.evaluateHandle(({ parentElement }) => parentElement);
  const { permissionId = '' } = control.questions('talk')[0] ?? {};
  control.rephrase('talk', permissionId, { title: 'Delete it?', content: 'rm -r atlas' });
  await question.getByText('rm -r atlas').waitFor();
  // A slow browser writes the translation of the old title only now.
  await titleParent.evaluate((element) => element?.replaceChildren('Test it?'));
  expect(await question.innerText()).toMatch(/^Delete it\?\s+rm -r atlas\s/);
  const translated = await question.locator('font').allInnerTexts();
  expect(translated).toContain('Delete it?');
  expect(translated, 'the command stays as it is').not.toContain('rm -r atlas');
});

test('in a translated page, a person changes to another group chat, and the list shows the draft and new messages', async () => {
  const { page, control } = await openDesktop({
    path: '/room-workspace?roomId=one',
    signedIn: true,
    language: 'en',
    arrange(control) {
      for (const id of ['one', 'two']) {
        control.addRoom(HOME.userId, { id, name: id });
        control.addRoomMessage(id, 'Ben', 'Good morning');
      }
    },
  });
  const row = (id: string) => at(page, `room-row-${id}`);
  await row('two').getByText('Good morning').waitFor();
  await translate(page);
  control.addRoomMessage('two', 'Ben', 'Good night');
  await row('two').getByText('Good night').waitFor();
  await at(page, 'desktop-room-message-input').fill('Dear all');
  await openAddress(page, '/room-workspace?roomId=two');
  await row('one').getByText('Dear all').waitFor();
  expect(await row('one').innerText()).not.toContain('Good morning');
});

test('in a translated page, the code of a file stays as it is', async () => {
  const { page, transcript } = await openChatWithFiles(openDesktop, {
    files: { 'a.ts': 'const here = 1;' },
    reply: 'See `a.ts:1`.',
  });
  await translate(page);
  await transcript.getByText('a.ts').click();
  await at(page, 'code-preview').getByText('here').waitFor();
  await page.locator('font').getByText('Download').waitFor();
  expect(await at(page, 'code-preview').locator('font').count()).toBe(0);
});

test('in a translated page, a changed document shows its new words and stays scrolled sideways', async () => {
  const table = (cell: string) =>
    `|${' Name |'.repeat(8)}\n|${'---|'.repeat(8)}\n|${` ${cell} |`.repeat(8)}`;
  const { page, workDir } = await openChatWithFiles(openPhone, {
    files: { 'plan.md': `See [the list][1] now.\n\n${table('An old value')}` },
  });
  await pressFileBrowser(page);
  await at(page, 'file-entry-plan-md').click();
  const preview = at(page, 'markdown-preview');
  const value = preview.getByText('An old value').last();
  await value.scrollIntoViewIfNeeded();
  const { x } = (await value.boundingBox()) ?? {};
  await translate(page);
  const changed = `See [the list][1] now.\n\n${table('A new value')}\n\n[1]: list.md`;
  await writeFile(join(workDir, 'plan.md'), changed);
  await at(page, 'file-preview-refresh').click();
  const fresh = preview.getByText('A new value').last();
  await fresh.waitFor();
  expect((await fresh.boundingBox())?.x).toBe(x);
  expect(await preview.innerText()).toMatch(/^See the list now\.\s+Name/);
});
