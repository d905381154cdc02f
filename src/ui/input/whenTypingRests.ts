import { hasKeyboard } from './keyboard';

const REST_MS = 800;

/** Settles when no key is being pressed: a dialog that opens by itself would take the words that follow. */
export const whenTypingRests = (): Promise<void> =>
  new Promise((goOn) => {
    if (!hasKeyboard) return goOn();
    const events = ['keydown', 'keyup', 'compositionend'];
    let timer: ReturnType<typeof setTimeout>;
    function rest(): void {
      for (const name of events) document.removeEventListener(name, wait, true);
      goOn();
    }
    function wait(event?: Event): void {
      clearTimeout(timer);
      const isInWord = event instanceof KeyboardEvent && event.isComposing;
      if (!isInWord) timer = setTimeout(rest, REST_MS);
    }
    for (const name of events) document.addEventListener(name, wait, true);
    wait();
  });
