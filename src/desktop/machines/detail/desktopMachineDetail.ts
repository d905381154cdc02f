import { createStore } from 'zustand/vanilla';
import type { MachineCommandFailure, MachineCommands } from '@/machines/commands/machineCommands';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';

export type MachineDialog = 'rename' | 'pause' | 'remove' | 'upgrade';

interface DesktopMachineDetailState {
  dialog: MachineDialog | null;
  pending: boolean;
  /** Why the last command has failed. Shown in its dialog, or on the page if the command has none. */
  failure: MachineCommandFailure | null;
}

/**
 * The commands on a machine's page, which run one at a time. Each returns whether it was successful, and then closes
 * its dialog. The machine's record is not changed here, because the host reports the change. `tellFailure` is called if
 * a command has failed after its dialog or the page was closed.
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
  /** Changes when a dialog opens or closes, and so tells apart two dialogs of the same kind. */
  let dialogNumber = 0;

  function open(dialog: MachineDialog | null): void {
    dialogNumber += 1;
    store.setState({ dialog, failure: null });
  }

  /** Closes the dialog if the service reports the pause although the answer to the request was lost. */
  function closeDialogIfPaused(): void {
    const { dialog, pending } = store.getState();
    if (dialog === 'pause' && !pending && commands.machine()?.remoteAccessDisabledAt) open(null);
  }

  async function run(command: () => Promise<MachineCommandFailure | null>): Promise<boolean> {
    if (store.getState().pending || !stopListening) return false;
    store.setState({ pending: true, failure: null });
    const numberBefore = dialogNumber;
    const failure = await command();
    // The person may have closed the page or this dialog, and opened another dialog.
    const isInFront = !!stopListening && dialogNumber === numberBefore;
    store.setState({ pending: false, failure: isInFront && isSignedIn() ? failure : null });
    if (failure && !isInFront && isSignedIn()) tellFailure(failure);
    if (!failure && isInFront) open(null);
    return !failure && !!stopListening && isSignedIn();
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
