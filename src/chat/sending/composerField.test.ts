import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createComposerField } from './composerField';

vi.mock('@/platform/os', () => ({ runtimePlatform: 'ios' }));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const step = fc.tuple(fc.constantFrom('type', 'type', 'erase', 'hear', 'send', 'wait'), fc.nat(20));

test('no letter is lost or doubled if a phone shows the changes of the app too late', () => {
  const property = fc.property(fc.array(step, { maxLength: 12 }), (steps) => {
    const { input, put, sent } = createComposerField({ onChange() {}, onTyped() {} });
    const text = () => input.getState().text;
    /** The text that the phone still shows, and how many changes of the app it has not shown yet. */
    let shown = '';
    let unshown = 0;
    let messages = '';
    let letters = '';
    for (const [index, [name, pick]] of steps.entries()) {
      const letter = String.fromCharCode(0x4e00 + index);
      const withLetter = (before: string) => {
        const at = pick % (before.length + 1);
        letters += letter;
        return before.slice(0, at) + letter + before.slice(at);
      };
      if (name === 'type') input.type(withLetter(shown));
      if (name === 'erase' && unshown === 0 && shown) {
        const erased = shown.charAt(pick % shown.length);
        letters = letters.replace(erased, '');
        input.type(shown.replace(erased, ''));
      }
      if (name === 'type' || name === 'erase' || name === 'wait') {
        shown = text();
        unshown = 0;
        vi.advanceTimersByTime(50);
      } else if (unshown < 2 && text()) {
        unshown += 1;
        const all = text();
        if (name === 'hear') input.changeUnderHand(withLetter(all));
        else {
          const length = 1 + (pick % all.length);
          messages += all.slice(0, length);
          put(all.slice(length));
          sent(all, all.slice(length));
        }
      }
    }
    expect([...messages, ...text()].sort().join('')).toBe(letters);
  });
  fc.assert(property, { numRuns: 2000 });
});
