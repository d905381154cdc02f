import { expect, test } from 'vitest';
import { createConversationUse } from './conversationUse';

type Use = ReturnType<typeof createConversationUse<string>>;

test.each<[what: string, act: (use: Use) => void, sideBySide: string[], alone: string[]]>([
  ['nothing', () => {}, [], ['room', 'agent']],
  ['the agent after the room', (use) => ['room', 'agent'].map(use.press), ['agent'], ['agent']],
  ['a place outside after the room', (use) => ['room', null].map(use.press), [], ['room', 'agent']],
  ['a row after the room', (use) => [use.press('room'), use.clickRow()], [], []],
])(
  'after the person has pressed %s, only the right conversation gets letters',
  (_, act, ...expected) => {
    const use = createConversationUse<string>();
    act(use);
    const receivers = [false, true].map((isAlone) =>
      ['room', 'agent'].filter((one) => use.getsLetters(one, isAlone)),
    );
    expect(receivers).toEqual(expected);
  },
);

test.each<[what: string, act: (use: Use) => void, isFocusFree: boolean, getsCursor: boolean]>([
  ['does nothing', () => {}, false, true],
  ['types', (use) => use.pressKey(), true, true],
  ['types into another control', (use) => use.pressKey(), false, false],
  ['presses the agent beside it', (use) => use.press('agent'), true, false],
  ['clicks its row again', (use) => [use.press(null), use.clickRow()], true, true],
])('a slow room opens while the person %s', (_, act, isFocusFree, getsCursor) => {
  const use = createConversationUse<string>();
  use.open();
  act(use);
  expect(use.finishOpening('room', false, isFocusFree)).toBe(getsCursor);
});
