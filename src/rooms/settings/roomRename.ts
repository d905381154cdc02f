import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';

interface Inputs {
  save(name: string): Promise<boolean>;
  onClose(): void;
}

/** The model of the dialog that renames a room. */
export function createRoomRename(shownName: string, inputs: () => Inputs) {
  const store = createStore(() => ({ text: shownName, saving: false, failed: false }));
  const { getState, setState } = store;
  return {
    ...readable(store),

    type: (text: string) => setState({ text }),

    cancel(): void {
      if (!getState().saving) inputs().onClose();
    },

    async confirm(): Promise<void> {
      const { text, saving } = getState();
      const name = text.trim();
      if (saving || !name) return;
      // Don't save an unchanged name: another device may have changed it meanwhile.
      if (text === shownName || name === shownName) return inputs().onClose();
      setState({ saving: true, failed: false });
      if (await inputs().save(name)) inputs().onClose();
      else setState({ saving: false, failed: true });
    },
  };
}
