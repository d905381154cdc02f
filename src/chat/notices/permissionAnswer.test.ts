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
      await world.phone.app.accountRuntime.changeMachine(
        (send) => send(HOME.machineId, RESPOND, params),
        'repeatable',
      );
      await world.until(() => chat.transcript.getState().runPhase === 'idle');
    },
  };
}

it('a person who may only read the conversation cannot answer', async () => {
  const { control, phone, chat, choose } = await startQuestion();
  control.changeSession('a', { canManage: false });
  await phone.idle();
  await choose('allow_once');
  expect(control.requests(RESPOND)).toEqual([]);
  expect(chat.transcript.getState().runPhase).toBe('waiting_approval');
});

it.each([
  ['before', 0],
  ['after', 45_000],
])(
  'warns that a choice may not have counted if another device answers the question %s the time-out',
  async (_, ms) => {
    const { control, phone, chat, choose, allowElsewhere } = await startQuestion();
    control.next(RESPOND, { type: 'hang' });
    void choose('reject_once');
    await phone.pass(ms);
    expect(chat.alerts).toEqual([]);
    await allowElsewhere();
    await phone.pass(45_000);
    expect(chat.alerts).toEqual(['acp_permission_unconfirmed']);
  },
);

it('shows no warning for a choice that counted, even if the machine confirms it after the run has ended', async () => {
  const { phone, until, chat, choose } = await startQuestion();
  const release = phone.hold('received', 'res');
  const answered = choose('reject_once');
  await until(() => chat.transcript.getState().runPhase === 'idle');
  release();
  await answered;
  expect(chat.alerts).toEqual([]);
});
