import { createStore } from 'zustand/vanilla';
import { resolveComposerInputChange } from '@/chat/composer/composerText';
import {
  type ExchangedText,
  exchanged,
  fieldLags,
  setApart,
  typedUnseen,
} from '@/chat/composer/exchangedText';
import { readable } from '@/model/screen/screenModel';

interface Hooks {
  /** The text has changed, other than by `put`. */
  onChange(): void;
  /** A person has typed this text. */
  onTyped(text: string): void;
}

/**
 * The text of the composer's field. Messages leave the field and come back to it while somebody is
 * typing. The field may then report a key press on a text that the app has already replaced, and this
 * works out what the person meant.
 */
export function createComposerField({ onChange, onTyped }: Hooks) {
  const store = createStore(() => ({ text: '' }));
  /** The text that was sent last. A field may report it once more after it has been cleared. */
  let pendingClearedValue: string | null = null;
  /**
   * The latest exchange. `isTyping`: since then the person has gone on typing below a message that came
   * back.
   */
  let exchange: (ExchangedText & { isTyping: boolean }) | null = null;
  let whenWritten: (() => Promise<void>) | undefined;

  /**
   * Waits with a change until no input method is at work in the field. It would leave stray letters
   * behind.
   */
  function whenFree(change: () => void): void {
    if (whenWritten) void whenWritten().then(change);
    else change();
  }

  function setText(next: string | ((text: string) => string)): void {
    pendingClearedValue = null;
    store.setState(({ text }) => ({ text: typeof next === 'string' ? next : next(text) }));
    onChange();
  }

  /** Notes that the app has replaced the field's text, which the person may not see at once. */
  function exchangeText(before: string, text: string): void {
    exchange = { ...exchanged(before, text), isTyping: false };
  }

  const unseen = () => (exchange && performance.now() < exchange.until ? exchange : null);

  function type(reported: string): void {
    const last = unseen();
    if (last) exchange = { ...exchanged(reported, last.text), isTyping: last.text !== '' };
    const { text } = store.getState();
    setText(last && fieldLags ? typedUnseen(reported, text, last.before) : reported);
    onTyped(store.getState().text);
    if (last?.text && !last.before) whenFree(() => setText((text) => setApart(text, last.text)));
  }

  return {
    whenFree,

    /** Shows the text of a draft. */
    put(text: string): void {
      pendingClearedValue = null;
      store.setState({ text });
    },

    exchangeText,

    /** The text has become a message, and the field is empty. */
    sent(text: string): void {
      pendingClearedValue = text;
      exchangeText(text, '');
    },

    /** For the text field, and for everything else that writes into it. */
    input: {
      ...readable(store),
      setText,

      /** For a text field that never reports a cleared text once more. */
      type,
      /** For any text field. */
      change(nextValue: string): void {
        if (resolveComposerInputChange({ nextValue, pendingClearedValue }) === 'accept') {
          type(nextValue);
        }
      },

      /**
       * Handles an Enter of somebody who goes on typing and can't have seen yet that an earlier message
       * is back in the field. It only ends the line. Returns false when the text may be sent.
       */
      endLineInstead(): boolean {
        if (!unseen()?.isTyping) return false;
        setText((text) => `${text}\n`);
        return true;
      },

      /** Whatever the field reports from now on was typed, and is no echo of the sent text. */
      focused(): void {
        pendingClearedValue = null;
      },

      /**
       * A field shows the text until the returned function is called. `isWritten` waits for its input
       * method (see `useInputMethod`).
       */
      showIn(isWritten: () => Promise<void>): () => void {
        whenWritten = isWritten;
        return () => {
          whenWritten = undefined;
        };
      },
    },
  };
}
