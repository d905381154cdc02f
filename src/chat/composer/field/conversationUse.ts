/**
 * Decides which conversation gets the letters that a person types while no text field has the focus. Two
 * conversations can be side by side, for example a room and the private chat with an agent. Words for one
 * of them must never reach the other:
 *
 * | the person has last                     | letters go                                          |
 * | --------------------------------------- | --------------------------------------------------- |
 * | used a conversation                     | to this conversation                                |
 * | pressed something else                  | nowhere, or to a conversation that stands alone     |
 * | clicked a row that opens a conversation | nowhere, until this conversation has got the cursor |
 *
 * `onUse` is called when the person uses a conversation.
 */
export function createConversationUse<Conversation>(onUse?: (used: Conversation) => void) {
  let state: { used: Conversation } | 'elsewhere' | 'row clicked' | 'opening' = 'elsewhere';
  /** Whether the person has pressed a key or the mouse since a conversation began to open. */
  let hasPressed = false;

  const isUsed = (conversation: Conversation) =>
    typeof state === 'object' && state.used === conversation;

  function use(used: Conversation): void {
    state = { used };
    onUse?.(used);
  }

  return {
    /** The focus has moved into a conversation. */
    use,

    /** The person has pressed the mouse in a conversation, or outside of all conversations (null). */
    press(place: Conversation | null): void {
      hasPressed = true;
      if (place) use(place);
      else state = 'elsewhere';
    },

    pressKey(): void {
      hasPressed = true;
    },

    /** The person has clicked a row that opens a conversation. */
    clickRow(): void {
      state = 'row clicked';
    },

    /** Whether a conversation is going to get the cursor, because the person has clicked its row. */
    isRowClicked: () => state === 'row clicked',

    /** The page has no conversation that could get the cursor. */
    stopWaiting(): void {
      if (state === 'row clicked') state = 'elsewhere';
    },

    /** A conversation begins to open. This may take long. */
    open(): void {
      if (state !== 'row clicked') state = 'opening';
      hasPressed = false;
    },

    /**
     * The conversation that was opening is shown. Returns whether it gets the cursor. If the person has pressed
     * something in the meantime, a focused control keeps the focus, and so does a conversation beside this one.
     */
    finishOpening(conversation: Conversation, isAlone: boolean, isFocusFree: boolean): boolean {
      const isAwaited = state === 'row clicked' || state === 'opening';
      if (isAwaited) state = 'elsewhere';
      return !hasPressed || (isFocusFree && (isAlone || isAwaited || isUsed(conversation)));
    },

    getsLetters(conversation: Conversation, isAlone: boolean): boolean {
      return isUsed(conversation) || (isAlone && (state === 'elsewhere' || state === 'opening'));
    },
  };
}
