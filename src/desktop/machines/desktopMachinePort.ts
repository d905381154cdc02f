import { unlessGone } from '@/model/failure/apiErrorStatus';
import type { Machine } from '@/model/machine/machine';
import * as read from '@/model/read/fields';
import { readMachine } from '@/model/read/readMachine';
import { allOf, memberOf, strictly } from '@/model/read/shape';
import { accountCalls, ignored } from '@/platform/desktopHost/accountCalls';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';

export class DesktopMachinePortError extends DesktopHostError {
  override name = 'DesktopMachinePortError';
}

const port = createDesktopPort({
  prefix: 'desktop-machine',
  Failure: DesktopMachinePortError,
  unavailable: 'Desktop machine bridge is unavailable.',
});

const call = accountCalls(
  port,
  DesktopMachinePortError,
  'Desktop machine bridge returned invalid data.',
);

const readWhole = strictly(readMachine, {
  name: read.text,
  os: read.text,
  agentList: read.listOf(read.text),
});

/**
 * Reads and changes the account's list of machines through the host. The store changes only when
 * the host reports the change. Requests to a machine itself are sent with `askMachine`.
 */
export const desktopMachinePort = {
  listMachines: (): Promise<Machine[]> =>
    call('machine.list', {}, memberOf('machines', allOf(readWhole))),

  claimPair: (pairToken: string): Promise<Machine> =>
    call('machine.pair.claim', { pairToken }, memberOf('machine', readWhole)),

  async rename(machineId: string, name: string): Promise<void> {
    await call('machine.update', { machineId, name }, ignored);
  },

  async remove(machineId: string): Promise<void> {
    await call('machine.remove', { machineId }, ignored).catch(unlessGone);
  },
};
