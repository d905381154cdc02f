import type { Machine } from '@/model/machine';
import * as read from '@/model/read/fields';
import { readMachine } from '@/model/read/readMachine';
import { allOf, shaped } from '@/model/read/shape';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';

export class DesktopMachinePortError extends DesktopHostError {
  override name = 'DesktopMachinePortError';
}

const host = createDesktopPort({
  prefix: 'desktop-machine',
  Failure: DesktopMachinePortError,
  unavailable: 'Desktop machine bridge is unavailable.',
});

const isWhole = shaped<Machine>({
  id: read.nonEmptyText,
  name: read.text,
  os: read.text,
  agentList: (value) => (Array.isArray(value) ? value : undefined),
});
const readWhole: read.Reader<Machine> = (value) => readMachine(isWhole(value));

function checked<Value>(value: Value | undefined): Value {
  if (value !== undefined) return value;
  throw new DesktopMachinePortError(
    'INVALID_OUTPUT',
    'Desktop machine bridge returned invalid data.',
  );
}

/**
 * The account's machines, by the host. What a machine itself is asked goes through `askMachine`.
 * A change shows when the host reports it.
 */
export const desktopMachinePort = {
  async listMachines(): Promise<Machine[]> {
    const answer = await host.account('machine.list');
    const list = shaped<{ machines: unknown[] }>({ machines: allOf(readWhole) })(answer);
    return checked(list).machines.map((machine) => checked(readWhole(machine)));
  },

  async claimPair(pairToken: string): Promise<Machine> {
    const answer = await host.account('machine.pair.claim', { pairToken });
    return checked(
      readWhole(shaped<{ machine: unknown }>({ machine: readWhole })(answer)?.machine),
    );
  },

  async rename(machineId: string, name: string): Promise<void> {
    await host.account('machine.update', { machineId, name });
  },

  async remove(machineId: string): Promise<void> {
    await host.account('machine.remove', { machineId });
  },
};
