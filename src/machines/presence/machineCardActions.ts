import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';

export interface MachineCardClient {
  updateMachine(machineId: string, name: string): Promise<void>;
  removeMachine(machineId: string): Promise<void>;
}

/** Renaming and removing one machine. Whether the user may is for the caller to know. */
export function createMachineCardActions(
  id: string,
  currentName: () => string,
  client: MachineCardClient,
) {
  const store = createStore(() => ({
    editing: false,
    /** The name that the field opened with. */
    shownName: '',
    nameInput: '',
    saving: false,
    renameFailed: false,
    unbinding: false,
    unbindFailed: false,
  }));
  const cancelEdit = () => store.setState({ editing: false, renameFailed: false });

  return {
    ...readable(store),
    startEdit() {
      const shownName = currentName();
      store.setState({ editing: true, shownName, nameInput: shownName, renameFailed: false });
    },
    setNameInput: (nameInput: string) => store.setState({ nameInput }),
    cancelEdit,

    async confirmRename(): Promise<void> {
      if (store.getState().saving) return;
      const { nameInput, shownName } = store.getState();
      const name = nameInput.trim();
      // Left as it was, it may be out of date by now.
      if (!name || nameInput === shownName || name === currentName()) return cancelEdit();
      store.setState({ saving: true, renameFailed: false });
      try {
        await client.updateMachine(id, name);
        useMachinesStore.getState().renameMachine(id, name);
        store.setState({ saving: false, editing: false });
      } catch {
        store.setState({ saving: false, renameFailed: true });
      }
    },

    /** Asks nothing: the caller has. */
    async handleUnbindConfirm(): Promise<void> {
      if (store.getState().unbinding) return;
      store.setState({ unbinding: true, unbindFailed: false });
      try {
        await client.removeMachine(id);
        useMachinesStore.getState().removeMachine(id);
        store.setState({ unbinding: false });
      } catch {
        store.setState({ unbinding: false, unbindFailed: true });
      }
    },
  };
}
