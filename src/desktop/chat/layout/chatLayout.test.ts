/*
 * Checks both sides of the breakpoint: with the files open, 900 pixels still show the
 * conversation, but 899 hide it.
 */
import { expect, test } from 'vitest';
import { resolveDesktopChatLayout } from './chatLayout';

test.each([
  [900, true, 'wide', true],
  [899, true, 'narrow', false],
  [899, false, 'narrow', true],
])(
  'the layout at %i pixels, with the files open: %s',
  (width, contextOpen, mode, showConversation) => {
    const layout = { mode, showConversation, showContext: contextOpen };
    expect(resolveDesktopChatLayout({ width, contextOpen })).toEqual(layout);
  },
);
