import { createStore } from 'zustand/vanilla';
import {
  type MachineCommandFailure,
  type MachineCommands,
  newMachineName,
} from '@/machines/commands/machineCommands';
import { readable } from '@/model/screen/screenModel';

/** Renames a machine in its card, or removes it. The caller checks whether the person may do so. */
export function createMachineCardActions({
  machine,
  rename,
  remove,
}: Pick<MachineCommands, 'machine' | 'rename' | 'remove'>) {
  const store = createStore(() => ({
    editing: false,
    shownName: '',
    nameInput: '',
    saving: false,
    renameFailure: null as MachineCommandFailure | null,
    unbinding: false,
    unbindFailure: null as MachineCommandFailure | null,
  }));
  const heldName = () => machine()?.name ?? '';
  const cancelEdit = () => store.setState({ editing: false, renameFailure: null });

  return {
    ...readable(store),
    startEdit() {
      const shownName = heldName();
      store.setState({ editing: true, shownName, nameInput: shownName, renameFailure: null });
    },
    setNameInput: (nameInput: string) => store.setState({ nameInput }),
    cancelEdit,

    async confirmRename(): Promise<void> {
      const { saving, nameInput, shownName } = store.getState();
      if (saving) return;
      const name = newMachineName(nameInput, shownName, heldName());
      if (!name) return cancelEdit();
      store.setState({ saving: true, renameFailure: null });
      const renameFailure = await rename(name);
      store.setState({ saving: false, editing: !!renameFailure, renameFailure });
    },

    /** Removes the machine at once. The caller has already asked the person. */
    async handleUnbindConfirm(): Promise<void> {
      if (store.getState().unbinding) return;
      store.setState({ unbinding: true, unbindFailure: null });
      store.setState({ unbindFailure: await remove(), unbinding: false });
    },
  };
}
