import { expect, it } from 'vitest';
import { startChatWorld } from '@/chat/testing/startChatWorld';

it('asks about waiting messages again after an outage, but not after news in another chat', async () => {
  const { control, phone, open, keepAgentBusy, addSession } = await startChatWorld();
  addSession('other');
  const chat = await open();
  await keepAgentBusy(chat);
  for (const text of ['One', 'Two', 'Three']) await chat.say(text);
  await phone.pass(20_000);
  const asked = async (cause: () => void) => {
    control.clearRequests();
    cause();
    await phone.pass(5000);
    return control.requests('session.message.status').length;
  };

  const news = () => control.addMessage('other', { id: 'news', ts: Date.now(), payload: 'News' });
  expect(await asked(news)).toBe(0);
  expect(await asked(() => control.closeSockets(1006))).toBe(3);
});
