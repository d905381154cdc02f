import { expect, it } from 'vitest';
import type { ChatMessage } from '@/model/message/chatMessage';
import { buildLatestSessionPreview, shouldShowBottomWorkingIndicator } from './chatSendRules';

const said = (role: ChatMessage['role'], content = 'text'): ChatMessage => ({
  id: content,
  role,
  ts: 1,
  content,
});

it.each([
  ['streaming_text', [], true],
  ['streaming_text', [said('agent'), said('user')], true],
  ['streaming_text', [said('user'), said('agent')], false],
  ['tool_running', [said('agent')], true],
  ['idle', [said('user')], false],
] as const)(
  'in phase %s after %j, the working indicator is shown: %s',
  (phase, messages, expected) => {
    expect(shouldShowBottomWorkingIndicator(phase, messages)).toBe(expected);
  },
);

it('the preview is the newest message that is not empty, shortened', () => {
  const preview = buildLatestSessionPreview([
    said('user', 'older'),
    said('agent', 'long '.repeat(40)),
    said('agent', ''),
  ]);
  expect(preview).toMatch(/^long long/);
  expect(preview?.replace(/…$/, '').length).toBeLessThanOrEqual(80);
  expect(buildLatestSessionPreview([said('agent', '')])).toBeUndefined();
});
