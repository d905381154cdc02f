import { describe, expect, it } from 'vitest';
import { startChatWorld } from '@/chat/testing/startChatWorld';
import { HOME } from '../../../local-service/server';

const { machineId } = HOME;
const PULL = 'session.history.sync';

describe.each([
  'GET /sessions/activities',
  'GET /sessions',
  'GET /machines',
  'GET /projects',
  PULL,
  'session.body.replica.subscribe',
  'session.message.status',
  'chat.queue.get',
])('if "%s" fails after each new connection, a person can still', (name) => {
  it.each(['refused', 'unanswered'])('answer, read, write and stop (%s)', async (how) => {
    const { control, phone, open, until, received } = await startChatWorld();
    const chat = await open();
    const title = () => chat.question()?.approval?.title;
    const asked = (count: number) => until(() => control.questions('a').length === count);
    const isOpen = () => control.questions('a').some((question) => question.isOpen);
    const reconnect = async (meanwhile: () => unknown) => {
      phone.setOnline(false);
      control.closeSockets(1006);
      await phone.pass(5000);
      await meanwhile();
      phone.setOnline(true);
      await phone.pass(60_000);
    };
    control.scriptReply(machineId, [
      { do: 'ask', title: 'One?', content: 'One?' },
      { do: 'say', text: 'Well' },
      { do: 'ask', title: 'Two?', content: 'Two?' },
      { do: 'ask', title: 'Three?', content: 'Three?' },
    ]);
    await chat.say('work');
    await until(title);
    if (how === 'refused') control.next(name, { type: 'refuse' }, Number.POSITIVE_INFINITY);
    else phone.disturb = (frame) => (frame.name === name ? 'drop' : 'pass');

    await reconnect(() => {});
    expect(title()).toBe('One?');
    await chat.choose('allow_once');
    await asked(2);
    await phone.pass(1000);
    expect(chat.rows().map(({ content }) => content)).toContain('Well');
    expect(title()).toBe('Two?');

    await reconnect(async () => {
      control.answer('a', control.questions('a')[1]?.permissionId ?? '');
      await asked(3);
    });
    // A question that the phone has missed can't be fetched without this request.
    expect(title()).toBe(name === PULL ? undefined : 'Three?');
    await chat.say('next');
    void chat.agentStop.handleAbort();
    await phone.pass(9000);
    expect(isOpen()).toBe(false);
    await until(() => received().length === 2);
    expect(chat.alerts).toEqual([]);
  });
});
