import { expect, it, test } from 'vitest';
import { startChatWorld } from '@/chat/testing/startChatWorld';
import { HOME } from '../../../local-service/server';

/**
 * A phone that gets back an older state of its key-value store, as from a backup, after a draft was sent. The
 * machine still has the sent message.
 */
async function startWithSentDraft() {
  const world = await startChatWorld();
  const { phone, open, restart } = world;
  const before = await open();
  before.draft.setText('Buy bread');
  await phone.idle();
  const backup = new Map(phone.documents);
  await before.actions.handleComposerSend();
  await phone.pass(1000);
  phone.restoreDocuments(backup);
  const chat = await restart();
  expect(chat.text()).toBe('Buy bread');
  return { ...world, chat };
}

test.each([
  { change: 'nothing', text: 'Buy bread', arrives: [] },
  { change: 'the end', text: 'Buy bread and milk', arrives: ['Buy bread and milk'] },
  { change: 'everything', text: 'Hello', arrives: ['Hello'] },
])(
  'of a restored draft that was sent before, the agent gets what is new: $change',
  async ({ text, arrives }) => {
    const { chat, phone, received } = await startWithSentDraft();
    chat.draft.type(text);
    await chat.actions.handleComposerSend();
    await phone.pass(1000);
    expect([received(), chat.text()]).toEqual([['Buy bread', ...arrives], '']);
  },
);

it('a text that the person had replaced before sending arrives if it comes back and is sent', async () => {
  const { phone, open, restart, received } = await startChatWorld();
  const before = await open();
  before.draft.setText('Hello');
  await phone.idle();
  const backup = new Map(phone.documents);
  before.draft.setText('Buy bread');
  await before.actions.handleComposerSend();
  await phone.pass(1000);
  phone.restoreDocuments(backup);
  const chat = await restart();
  expect(chat.text()).toBe('Hello');
  await chat.actions.handleComposerSend();
  await phone.pass(1000);
  expect(received()).toEqual(['Buy bread', 'Hello']);
});

it('words written below a message that waits for its photos arrive, even if both come back as one draft', async () => {
  const { phone, open, restart, received, passWithMachines } = await startChatWorld();
  const before = await open();
  before.draft.setText('Buy bread');
  void before.uploads.handleAttachNativeMedia();
  void before.actions.handleComposerSend();
  before.draft.type('Buy bread\nAnd milk');
  await phone.idle();
  const backup = new Map(phone.documents);
  before.photosArrive();
  await passWithMachines(2);
  expect([received(), before.text()]).toEqual([['Buy bread'], 'And milk']);
  phone.restoreDocuments(backup);
  const chat = await restart();
  await chat.actions.handleComposerSend();
  await phone.pass(1000);
  expect(received()).toEqual(['Buy bread', 'Buy bread\nAnd milk']);
});

it('a file that is added to a restored draft arrives, even if the draft is sent during the upload', async () => {
  const { chat, passWithMachines, received } = await startWithSentDraft();
  const readBytes = async () => new Uint8Array([1]);
  void chat.uploads.addFiles([{ name: 'list.txt', mimeType: 'text/plain', size: 1, readBytes }]);
  void chat.actions.handleComposerSend();
  await passWithMachines(60);
  expect(received()).toEqual(['Buy bread', expect.stringContaining('list.txt')]);
});

it('an unsent message that a backup brings back is removed if its session was deleted since', async () => {
  const { control, phone, open, outbound } = await startChatWorld();
  const chat = await open();
  control.setMachineOnline(HOME.machineId, false);
  await phone.idle();
  await chat.say('Buy bread');
  await phone.idle();
  const backup = new Map(phone.documents);
  control.deleteSession('a');
  // Long enough that the service doesn't report the deletion again.
  await phone.pass(600_000);
  phone.restoreDocuments(backup);
  await phone.launch();
  await phone.pass(1000);
  expect(outbound()).toEqual([]);
});
