import { useEffect, useState } from 'react';

interface Options {
  /** The session of the private chat that is selected at first. Without it, the room's own conversation is. */
  initialSessionId?: string;
  /** The pane that the person has used last. Null for the room's own conversation. */
  activeSessionId: string | null;
  /** False if the page, and not the person, has chosen the room. No pane then gets the cursor at first. */
  isChosen: boolean;
  /** Whether the page is in front. */
  presented: boolean;
}

/**
 * Counts how often the person has selected a pane of a room. A composer takes the cursor whenever its count grows.
 * Two panes can be side by side, so only the pane that was selected last has a count. For the other one it is null.
 */
export function usePaneSelection(options: Options) {
  const { initialSessionId = null, activeSessionId, isChosen, presented } = options;
  const [last, setLast] = useState({ sessionId: initialSessionId, count: 0 });

  // The pane that was used last gets the cursor when the person comes back from another page.
  useEffect(() => {
    if (!presented) setLast(({ count }) => ({ count, sessionId: activeSessionId }));
  }, [presented, activeSessionId]);

  return {
    selectionCountOf: (sessionId: string | null): number | null =>
      (isChosen || last.count > 0) && last.sessionId === sessionId ? last.count : null,
    noteSelection: (sessionId: string | null): void =>
      setLast({ sessionId, count: last.count + 1 }),
  };
}
