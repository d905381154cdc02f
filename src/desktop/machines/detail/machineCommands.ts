import { createStore } from 'zustand/vanilla';
import { describeFailure } from '@/i18n/describeFailure';
import {
  type AskMachineItself,
  type MachineRequestFailure,
  pauseRemoteAccess,
  setUpgradePolicy,
} from '@/machines/detail/machineRequests';
import { canPauseMachineRemoteAccess } from '@/machines/detail/remoteAccessPause';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import type { Machine } from '@/model/machine/machine';
import { readable } from '@/model/screen/screenModel';

/** The failure's own `text`, where it has one, says it better than the key. */
export interface MachineCommandFailure {
  key:
    | MachineRequestFailure['key']
    | 'machines_permission_title'
    | 'machine_offline_error'
    | 'rename_failed'
    | 'unbind_machine_failed';
  text?: string;
}

export interface MachineCommandCalls {
  /** The newest record. */
  machine(): Machine | undefined;
  rename(machineId: string, name: string): Promise<void>;
  remove(machineId: string): Promise<void>;
  ask: AskMachineItself;
  isCurrent(): boolean;
}

type Command = (machine: Machine) => Promise<MachineCommandFailure | null>;

/**
 * What the owner does to one machine, one thing at a time. Nothing is changed here: what has been
 * done shows when the host reports it. Each command tells whether it has succeeded.
 */
export function createMachineCommands(calls: MachineCommandCalls) {
  const store = createStore<{ pending: boolean; failure: MachineCommandFailure | null }>()(() => ({
    pending: false,
    failure: null,
  }));
  let isShown = false;

  async function run(command: Command): Promise<boolean> {
    if (store.getState().pending || !isShown) return false;
    store.setState({ pending: true, failure: null });
    const machine = calls.machine();
    const failure: MachineCommandFailure | null =
      machine && isMachineOwner(machine) && calls.isCurrent()
        ? await command(machine)
        : { key: 'machines_permission_title' };
    const isWanted = isShown && calls.isCurrent();
    store.setState({ pending: false, failure: isWanted ? failure : null });
    return isWanted && !failure;
  }

  const attempt = (request: Promise<void>, key: MachineCommandFailure['key']) =>
    request.then(
      () => null,
      (error) => ({ key, text: describeFailure(error) }),
    );

  return {
    ...readable(store),

    start() {
      isShown = true;
    },

    stop() {
      isShown = false;
    },

    clearFailure: () => store.setState({ failure: null }),

    rename: (name: string) =>
      run(async ({ id }) =>
        name.trim()
          ? attempt(calls.rename(id, name.trim()), 'rename_failed')
          : { key: 'rename_failed' },
      ),

    remove: () => run(({ id }) => attempt(calls.remove(id), 'unbind_machine_failed')),

    setAutoUpgrade: (isOn: boolean) =>
      run(async ({ id, online }) =>
        online ? setUpgradePolicy(calls.ask, id, isOn) : { key: 'machine_offline_error' },
      ),

    pause: () =>
      run(async (machine) => {
        if (!canPauseMachineRemoteAccess(machine)) return { key: 'machine_pause_failed' };
        const answer = await pauseRemoteAccess(calls.ask, machine.id);
        // A machine that goes off may take its answer with it.
        return 'key' in answer && !calls.machine()?.remoteAccessDisabledAt ? answer : null;
      }),
  };
}
