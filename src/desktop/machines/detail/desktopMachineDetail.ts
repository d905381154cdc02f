import { createStore } from 'zustand/vanilla';
import type { MachineCommandFailure, MachineCommands } from '@/machines/commands/machineCommands';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';

export type MachineDialog = 'rename' | 'pause' | 'remove' | 'upgrade';

interface DesktopMachineDetailState {
  dialog: MachineDialog | null;
  pending: boolean;
  /** Why the last command has failed. Shown in the open dialog, or on the page if none is open. */
  failure: MachineCommandFailure | null;
}

/**
 * The commands on a machine's page, which run one at a time. Each returns whether it was successful, and then closes
 * its dialog. The machine's record is not changed here, because the host reports the change. `tellFailure` is called if
 * a command has failed after the page was closed.
 */
export function createDesktopMachineDetail(
  commands: MachineCommands,
  isSignedIn: () => boolean,
  tellFailure: (failure: MachineCommandFailure) => void,
) {
  const store = createStore<DesktopMachineDetailState>()(() => ({
    dialog: null,
    pending: false,
    failure: null,
  }));
  let stopListening: (() => void) | undefined;

  const open = (dialog: MachineDialog | null) => store.setState({ dialog, failure: null });

  /** Closes the dialog if the service reports the pause although the answer to the request was lost. */
  function closeDialogIfPaused(): void {
    const { dialog, pending } = store.getState();
    if (dialog === 'pause' && !pending && commands.machine()?.remoteAccessDisabledAt) open(null);
  }

  async function run(command: () => Promise<MachineCommandFailure | null>): Promise<boolean> {
    const { pending, dialog } = store.getState();
    if (pending || !stopListening) return false;
    store.setState({ pending: true, failure: null });
    const failure = await command();
    const isWanted = !!stopListening && isSignedIn();
    store.setState({ pending: false, failure: isWanted ? failure : null });
    if (failure && !stopListening && isSignedIn()) tellFailure(failure);
    // The person may have closed this dialog, and opened another one.
    if (!failure && store.getState().dialog === dialog) open(null);
    return isWanted && !failure;
  }

  return {
    ...readable(store),

    start() {
      stopListening = useMachinesStore.subscribe(closeDialogIfPaused);
    },

    stop() {
      stopListening?.();
      stopListening = undefined;
    },

    open,
    close: () => open(null),
    rename: (name: string) => run(() => commands.rename(name)),
    remove: () => run(commands.remove),
    setAutoUpgrade: (isOn: boolean) => run(() => commands.setAutoUpgrade(isOn)),
    pause: () => run(commands.pause),
  };
}
