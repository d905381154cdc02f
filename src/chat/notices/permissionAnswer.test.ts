import { expect, it } from 'vitest';
import { startChatWorld } from '@/chat/testing/startChatWorld';
import { HOME } from '../../../local-service/server';

const RESPOND = 'agent.permission.respond';

async function startQuestion() {
  const world = await startChatWorld();
  const chat = await world.open();
  await world.keepAgentBusy(chat);
  const permissionId = chat.rows().at(-1)?.approval?.permission?.id ?? '';
  const params = { sessionId: 'a', permissionId, optionId: 'allow_once' };
  return {
    ...world,
    chat,
    choose: (optionId: string) => chat.permission.respond(permissionId, optionId),
    async allowElsewhere(): Promise<void> {
      await world.phone.app.accountRuntime.requestMachine(HOME.machineId, RESPOND, params);
      await world.until(() => chat.transcript.getState().runPhase === 'idle');
    },
  };
}

it('nobody decides in a conversation that they may only read', async () => {
  const { control, phone, chat, choose } = await startQuestion();
  control.changeSession('a', { canManage: false });
  await phone.idle();
  await choose('allow_once');
  expect(control.requests(RESPOND)).toEqual([]);
  expect(chat.transcript.getState().runPhase).toBe('waiting_approval');
});

it.each([
  ['while', 0],
  ['after', 45_000],
])(
  'when another device decides %s a choice waits for its answer, the person is told',
  async (_, ms) => {
    const { control, phone, chat, choose, allowElsewhere } = await startQuestion();
    control.next(RESPOND, { type: 'hang' });
    void choose('reject_once');
    await phone.pass(ms);
    expect(chat.told).toEqual([]);
    await allowElsewhere();
    await phone.pass(45_000);
    expect(chat.told).toEqual(['acp_permission_unconfirmed']);
  },
);

it('a choice that counted brings no message, even if its answer comes after the run went on', async () => {
  const { phone, until, chat, choose } = await startQuestion();
  const release = phone.hold('received', 'res');
  const answered = choose('reject_once');
  await until(() => chat.transcript.getState().runPhase === 'idle');
  release();
  await answered;
  expect(chat.told).toEqual([]);
});
