import { expect, it } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const STATUS = 'session.message.status';

async function setUp() {
  const world = await startWorld({ manualClock: true });
  const { phone } = world;
  world.addSession('a');
  world.control.scriptReply(HOME.machineId, []);
  await phone.signIn();
  await phone.idle();
  return { ...world, outbound: () => phone.app.getChatOutboundMessages(HOME.userId, 'a') };
}

it.each(['client', 'machine'] as const)(
  'does not send a message again if the app died before the answer (ids are chosen by the %s)',
  async (ids) => {
    const { control, phone, outbound } = await setUp();
    control.setMessageIds(HOME.machineId, ids);
    phone.disturb = ({ kind }) => (kind === 'received' ? 'drop' : 'pass');
    void phone.app.openChat('a').say('Hello');
    await phone.idle();
    expect(outbound()).toMatchObject([{ deliveryState: 'sending' }]);

    phone.disturb = () => 'pass';
    await phone.launch();
    await phone.idle();
    expect(outbound()).toEqual([]);
    expect(control.requests('chat.enqueue')).toHaveLength(1);
    expect(control.received('a')).toMatchObject([{ text: 'Hello' }]);
  },
);

it('asks about an uncertain message again when the app, the network or the machine comes back, and at no other change', async () => {
  const { control, phone, outbound } = await setUp();
  control.next('chat.enqueue', { type: 'hang' });
  void phone.app.openChat('a').say('Hello');
  await phone.idle();
  await phone.launch();
  await phone.idle();
  expect(outbound()).toMatchObject([{ status: 'uncertain' }]);

  const isAskedAfter = async (change: () => void) => {
    control.clearRequests();
    change();
    await phone.idle();
    return control.requests(STATUS).length > 0;
  };
  const machines = phone.app.useMachinesStore;
  const rename = () =>
    machines.setState({
      machines: machines.getState().machines.map((m) => ({ ...m, name: 'New' })),
    });

  expect(await isAskedAfter(rename)).toBe(false);
  expect(await isAskedAfter(() => phone.setActivity('background'))).toBe(false);
  expect(await isAskedAfter(() => phone.setActivity('active'))).toBe(true);
  expect(await isAskedAfter(() => phone.setOnline(false))).toBe(false);
  expect(await isAskedAfter(() => phone.setOnline(true))).toBe(true);
  expect(await isAskedAfter(() => control.setMachineOnline(HOME.machineId, false))).toBe(false);
  expect(await isAskedAfter(() => control.setMachineOnline(HOME.machineId, true))).toBe(true);
});
