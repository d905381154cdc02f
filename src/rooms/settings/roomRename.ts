import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { tell } from '@/ui/status/tell';

export type RenameFailure = 'spaces_rename_failed' | 'failure_unconfirmed';

export const tellRenameFailure = (failure: RenameFailure): void =>
  tell(failure, 'spaces_settings_name');

interface Inputs {
  /** Returns the text to show if the name was not saved, or null. */
  save(name: string): Promise<RenameFailure | null>;
  /** Called if the name was not saved after the dialog was closed. */
  tellFailure?(failure: RenameFailure): void;
  onClose(): void;
}

/** The model of the dialog that renames a room. */
export function createRoomRename(shownName: string, inputs: () => Inputs) {
  const store = createStore<{ text: string; saving: boolean; failure: RenameFailure | null }>()(
    () => ({ text: shownName, saving: false, failure: null }),
  );
  const { getState, setState } = store;
  const isSignedIn = whileSameAccount();
  let isOpen = false;
  return {
    ...readable(store),
    start(): void {
      isOpen = true;
    },
    stop(): void {
      isOpen = false;
    },

    type: (text: string) => setState({ text }),

    cancel: (): void => inputs().onClose(),

    async confirm(): Promise<void> {
      const { text, saving } = getState();
      const name = text.trim();
      if (saving || !name) return;
      // Don't save an unchanged name: another device may have changed it meanwhile.
      if (text === shownName || name === shownName) return inputs().onClose();
      setState({ saving: true, failure: null });
      const failure = await inputs().save(name);
      if (!isOpen) {
        if (failure && isSignedIn()) inputs().tellFailure?.(failure);
      } else if (failure) setState({ saving: false, failure });
      else inputs().onClose();
    },
  };
}
