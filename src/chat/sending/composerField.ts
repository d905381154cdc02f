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
  /** The text is another, and not only because `put` has shown it. */
  onChange(): void;
  /** A person has typed this text. */
  onTyped(text: string): void;
}

/**
 * The text of the composer's field. Messages leave the field and come back to it while somebody is
 * typing there, so this tells what the person means by what the field reports.
 */
export function createComposerField({ onChange, onTyped }: Hooks) {
  const store = createStore(() => ({ text: '' }));
  /** A text field may report the text of a message once more after it has been cleared. */
  let pendingClearedValue: string | null = null;
  /** The last one. `isTyping`: the person has gone on typing since, below a message that came back. */
  let exchange: (ExchangedText & { isTyping: boolean }) | null = null;
  let whenWritten: (() => Promise<void>) | undefined;

  /** A text that is exchanged under an input method leaves stray letters behind. */
  function whenFree(change: () => void): void {
    if (whenWritten) void whenWritten().then(change);
    else change();
  }

  function setText(next: string | ((text: string) => string)): void {
    pendingClearedValue = null;
    store.setState(({ text }) => ({ text: typeof next === 'string' ? next : next(text) }));
    onChange();
  }

  /** The app puts a text in the place of another, which the person may not see at once. */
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

    /** What is for the field itself, and for whoever writes into it. */
    input: {
      ...readable(store),
      setText,

      /** What a text field reports that never repeats itself. */
      type,
      /** What any text field reports. */
      change(nextValue: string): void {
        if (resolveComposerInputChange({ nextValue, pendingClearedValue }) === 'accept') {
          type(nextValue);
        }
      },

      /**
       * Whether an Enter only ends a line: it comes from somebody who has gone on typing and has not
       * seen yet that an earlier message is back.
       */
      endsLine(): boolean {
        if (!unseen()?.isTyping) return false;
        setText((text) => `${text}\n`);
        return true;
      },

      /** Whatever the field reports from now on was typed. */
      focused(): void {
        pendingClearedValue = null;
      },

      /** A field shows the text until the returned function is called. See `useInputMethod`. */
      showIn(isWritten: () => Promise<void>): () => void {
        whenWritten = isWritten;
        return () => {
          whenWritten = undefined;
        };
      },
    },
  };
}
