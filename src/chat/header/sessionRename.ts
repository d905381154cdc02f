import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import type { Session } from '@/model/session/session';

interface SessionRenameState {
  /** Null while the dialog is closed. */
  sessionId: string | null;
  /** The title that the dialog opened with. */
  shown: string;
  input: string;
  saving: boolean;
}

interface Dependencies {
  rename(sessionId: string, title: string): Promise<void>;
  onFailure(error: unknown): void;
}

const closed: SessionRenameState = { sessionId: null, shown: '', input: '', saving: false };

/** The dialog that renames a session. After a failure the dialog stays open with the typed title. */
export function createSessionRename({ rename, onFailure }: Dependencies) {
  const store = createStore(() => closed);
  const saves = currentOnly();

  function show(state: SessionRenameState): void {
    saves.cancel();
    store.setState(state);
  }

  return {
    ...readable(store),
    open: ({ id, title }: Pick<Session, 'id' | 'title'>) =>
      show({ sessionId: id, shown: title, input: title, saving: false }),
    close: () => show(closed),
    setInput: (input: string) => store.setState({ input }),

    async confirm(): Promise<void> {
      const { sessionId, shown, input, saving } = store.getState();
      if (saving) return;
      const title = input.trim();
      // An unchanged title is not saved, because the agent may have given the session a newer one.
      if (!sessionId || !title || input === shown) return show(closed);
      const isCurrent = saves.begin();
      store.setState({ saving: true });
      try {
        await rename(sessionId, title);
        if (isCurrent()) show(closed);
      } catch (error) {
        if (isCurrent()) store.setState({ saving: false });
        // Reported even if the dialog was closed meanwhile, since the title is not what the person
        // typed.
        onFailure(error);
      }
    },
  };
}

export type SessionRename = ReturnType<typeof createSessionRename>;
