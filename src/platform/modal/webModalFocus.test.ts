import { expect, test, vi } from 'vitest';
import { focusWebModal, trapWebModalTabKey } from './webModalFocus';

const element = (name: string) => ({ name, focus: vi.fn() });
const [first, middle, last, outside] = ['first', 'middle', 'last', 'outside'].map(element);
const dialog = (...elements: unknown[]) => ({
  name: 'dialog',
  focus: vi.fn(),
  querySelectorAll: () => elements,
  contains: (other: unknown) => elements.includes(other),
});

test.each([
  ['Tab', first, false, null],
  ['Tab', last, false, first],
  ['Tab', last, true, null],
  ['Tab', first, true, last],
  ['Tab', outside, false, first],
  ['Tab', outside, true, last],
  ['Enter', last, false, null],
])(
  '%s moves the focus only when the focus would leave the dialog (case %#)',
  (key, target, shiftKey, expected) => {
    vi.clearAllMocks();
    const event = { key, target, shiftKey, defaultPrevented: false, preventDefault: vi.fn() };
    expect(trapWebModalTabKey(event, dialog(first, middle, last))).toBe(expected !== null);
    expect(event.preventDefault).toHaveBeenCalledTimes(expected ? 1 : 0);
    for (const candidate of [first, middle, last]) {
      expect(candidate?.focus).toHaveBeenCalledTimes(candidate === expected ? 1 : 0);
    }
  },
);

test('a dialog without controls takes the focus itself', () => {
  const empty = dialog();
  const event = { key: 'Tab', target: outside, shiftKey: false, defaultPrevented: false };
  expect(trapWebModalTabKey({ ...event, preventDefault: vi.fn() }, empty)).toBe(true);
  expect(empty.focus).toHaveBeenCalledOnce();
  expect(focusWebModal({ querySelectorAll: () => [] })).toBeNull();
});
