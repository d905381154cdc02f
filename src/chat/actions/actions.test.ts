import { expect, it } from 'vitest';
import { startChatWorld } from '@/chat/testing/startChatWorld';
import {
  appendFileSelectionQuoteDraft,
  buildFileSelectionAiPrompt,
  buildFileSelectionQuoteDraft,
} from './fileSelectionTexts';

const selection = { filePath: '/p/a.md', filename: 'a.md', selectedText: ' one\n\ntwo ' };

it('puts a selection into a code block that a fence in the selection does not end', () => {
  const request = { ...selection, actionId: 'unknown', selectedText: '```js' };
  const prompt = buildFileSelectionAiPrompt(request, 'en');
  expect(prompt).toMatch(/^请编辑文件：\/p\/a.md\n\n任务：Improve this text .*。\n/);
  expect(prompt).toMatch(/\n````text\n```js\n````$/);
});

it.each([
  [{}, 'ZH', '引用文件：`/p/a.md`', '用户补充：'],
  [{ line: 12, endLine: 12 }, 'en', 'Quoted file: `/p/a.md:12`', 'User note:'],
  [{ filePath: 'a`b', line: 12, endLine: 14 }, '', 'Quoted file: `` a`b:12-14 ``', 'User note:'],
])('quotes %j', (place, language, head, note) => {
  expect(buildFileSelectionQuoteDraft({ ...selection, ...place }, language)).toBe(
    `${head}\n\n> one\n> \n> two\n\n${note}\n`,
  );
});

it('leaves one empty line before a quote', () => {
  const appended = [' ', 'a', 'a\n'].map((text) => appendFileSelectionQuoteDraft(text, 'Q'));
  expect(appended).toEqual(['Q', 'a\n\nQ', 'a\n\nQ']);
});

it('puts references on lines of their own, and keeps the draft when a selection is sent', async () => {
  const { open, phone, received, until } = await startChatWorld();
  let agrees = false;
  const chat = await open('a', { ports: { askConsent: async () => agrees } });
  chat.draft.setText('See');
  for (const path of ['/p/a.png', 'C:\\p\\b.md']) chat.actions.handleInsertRef(path);
  const typed = 'See\n![a.png](</p/a.png>)\n[b.md](<C:\\p\\b.md>)\n';
  expect(chat.text()).toBe(typed);

  const shorten = () =>
    chat.actions.handleFileSelectionAiAction({ ...selection, actionId: 'shorter' });
  shorten();
  await phone.idle();
  expect(chat.alerts, 'nothing was sent').not.toContain('file_ai_sent');
  agrees = true;
  shorten();
  await until(() => received().length === 1);
  expect([chat.alerts.at(-1), chat.text()]).toEqual(['file_ai_sent', typed]);
});

it('files are read again after each run that the person has seen, and once for all others', async () => {
  const { open, phone, control, keepAgentBusy, until } = await startChatWorld();
  const chat = await open();
  const revision = () => chat.actions.getState().filesRevision;
  await keepAgentBusy(chat);
  const before = revision();
  control.stopAgent('a');
  await until(() => revision() > before);

  const after = revision();
  async function reply(id: string): Promise<void> {
    control.addMessage('a', { id, ts: Date.now() + 1, payload: 'Done.' });
    await phone.idle();
  }
  await reply('seen');
  expect(revision()).toBe(after + 1);
  phone.setActivity('background');
  for (const id of ['unseen 1', 'unseen 2']) await reply(id);
  expect(revision()).toBe(after + 1);
  phone.setActivity('active');
  await phone.idle();
  expect(revision()).toBe(after + 2);
});
