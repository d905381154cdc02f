import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';

/**
 * A conversation whose missing messages are fetched in several pages, the oldest first. Until the last page is
 * stored, the newest messages are missing.
 */
export interface BodyCatchUp {
  sessionId: string;
  machineId: string;
  /** The sequence of the last message that was stored before the first page; 0 if none was stored. */
  lastSequence: number;
}

const store = createStore(() => ({ sessions: new Map() as ReadonlyMap<string, BodyCatchUp> }));

/** All conversations whose missing messages are being fetched in this way. */
export const bodyCatchUps = {
  ...readable(store),

  of: (sessionId: string): BodyCatchUp | undefined => store.getState().sessions.get(sessionId),

  begin(catchUp: BodyCatchUp): void {
    const { sessions } = store.getState();
    store.setState({ sessions: new Map(sessions).set(catchUp.sessionId, catchUp) });
  },

  /** Settles when the catch-up has ended, also if the remaining pages could not be fetched. */
  whenEnded: (catchUp: BodyCatchUp): Promise<void> =>
    new Promise((resolve) => {
      const unsubscribe = store.subscribe(() => {
        if (bodyCatchUps.of(catchUp.sessionId) === catchUp) return;
        unsubscribe();
        resolve();
      });
    }),

  /** Also called if the remaining pages could not be fetched. Ignored if a newer catch-up has begun. */
  end(catchUp: BodyCatchUp): void {
    if (bodyCatchUps.of(catchUp.sessionId) !== catchUp) return;
    const sessions = new Map(store.getState().sessions);
    sessions.delete(catchUp.sessionId);
    store.setState({ sessions });
  },

  endWhere(isOver: (catchUp: BodyCatchUp) => boolean): void {
    for (const catchUp of store.getState().sessions.values()) {
      if (isOver(catchUp)) bodyCatchUps.end(catchUp);
    }
  },
};
