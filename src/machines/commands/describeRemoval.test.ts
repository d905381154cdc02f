import { expect, test } from 'vitest';
import { startWorld, type World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId, machineId } = HOME;

test.each<[string, (world: World) => unknown, boolean]>([
  ['no message waits', () => {}, false],
  [
    'a message is half written in a conversation of another machine',
    ({ phone }) => phone.app.openChat('elsewhere').draft.setText('Half'),
    false,
  ],
  [
    'a message is half written in one of its conversations',
    ({ phone }) => phone.app.openChat('here').draft.setText('Half'),
    true,
  ],
  [
    'the first message of a new conversation waits for it',
    async ({ phone, control }) => {
      const { app } = phone;
      const input = {
        machineId,
        agentType: 'codex',
        workDir: 'project',
        modelId: 'large',
        sessionMode: 'standard',
      } as const;
      const session = await app.draftSteps.createSession(input);
      await app.draftSteps.keepSession(session);
      control.setMachineOnline(machineId, false);
      await phone.idle();
      void app.openChat(session.id).say('Go');
    },
    true,
  ],
])('what the question before the removal of a machine names if %s', async (_, write, isNamed) => {
  const world = await startWorld({ manualClock: true });
  const { phone, control } = world;
  control.addMachine(userId, { id: 'another' });
  world.addSession('here');
  world.addSession('elsewhere', { machineId: 'another' });
  await phone.signIn();
  await phone.pass(1000);
  await write(world);
  await phone.pass(1000);
  const text = phone.app.describeRemoval(((key: string) => key) as never, machineId);
  expect(text.split('\n')).toEqual([
    'unbind_machine_owner_confirm',
    ...(isNamed ? ['unbind_machine_hides_unsent'] : []),
  ]);
});
