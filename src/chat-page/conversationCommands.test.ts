import { expect, it } from 'vitest';
import { conversationCommands, type WantedConversation } from '@/chat-page/conversationCommands';
import type { ChatMessage } from '@/model/message/chatMessage';
import type { ApprovalPendingPayload } from '@/model/message/messagePayload';
import { CODEX_DESKTOP_SEND_UNAVAILABLE } from '@/model/session/sessionSync';

const openingScroll = { kind: 'position', scrollTop: 40, distanceFromBottom: 900 } as const;
const readingScroll = { kind: 'position', scrollTop: 700, distanceFromBottom: 240 } as const;
const wanting = (messages: ChatMessage[], more: Partial<WantedConversation> = {}) => ({
  messages,
  runPhase: 'idle' as const,
  isLoading: false,
  theme: { isDark: false },
  openingScroll,
  readingScroll,
  ...more,
});

const photo = { path: '/a.png', name: 'a.png', mimeType: 'image/png', kind: 'image' as const };
const question: ChatMessage = {
  id: 'q',
  role: 'user',
  ts: 10,
  content: 'Hi',
  attachments: [photo],
};
const answer: ChatMessage = { id: 'a', role: 'agent', ts: 20, content: 'Hel', thinking: 'Hm' };
const other = (id: string, ts: number): ChatMessage => ({ id, role: 'agent', ts, content: id });
const wholeAgain = [{ type: 'init', initialScroll: readingScroll }];

it.each<[string, ChatMessage[], object[]]>([
  ['the same messages in new objects', [{ ...question }, { ...answer }], []],
  [
    'one more message',
    [question, answer, other('n', 30)],
    [{ type: 'addMessage', message: { id: 'n' } }],
  ],
  [
    'two more messages',
    [question, other('m', 15), answer, other('n', 30)],
    [{ type: 'addMessages', messages: [{ id: 'm' }, { id: 'n' }] }],
  ],
  [
    'an older, a newer and a longer message at once',
    [other('o', 1), question, { ...answer, content: 'Hello' }, other('n', 30)],
    [
      { type: 'prependMessages', messages: [{ id: 'o' }] },
      { type: 'addMessage', message: { id: 'n' } },
      { type: 'streamToken', msgId: 'a', token: 'lo' },
    ],
  ],
  [
    'an older message, and one between the others',
    [other('o', 1), question, other('m', 15), answer],
    wholeAgain,
  ],
  ['an older message at the end of the list', [question, answer, other('o', 1)], wholeAgain],
  ['one message in place of another', [question, other('n', 30)], wholeAgain],
  [
    'a message that is now in the queue',
    [{ ...question, queueMessageId: 'q' }, answer],
    wholeAgain,
  ],
  [
    'a rewritten answer at a new time',
    [question, { ...answer, ts: 21, content: 'He' }],
    [
      { type: 'updateTimestamp', ts: 21 },
      { type: 'updateContent', content: 'He' },
    ],
  ],
  ["a user's changed text", [{ ...question, content: 'Hi there' }, answer], []],
  [
    'another error with the same status',
    [{ ...question, error: { type: 'send', message: CODEX_DESKTOP_SEND_UNAVAILABLE } }, answer],
    [{ type: 'updateStatus', msgId: 'q', status: null, ephemeralFailure: true }],
  ],
  ['more thinking', [question, { ...answer, thinking: 'Hmm' }], [{ type: 'updateThinking' }]],
  ['thinking that is gone', [question, { ...answer, thinking: '' }], []],
  ['a file size', [{ ...question, attachments: [{ ...photo, byteSize: 9 }] }, answer], []],
  [
    'attachments that are gone',
    [{ ...question, attachments: undefined }, answer],
    [{ type: 'updateAttachments', attachments: [] }],
  ],
])('sends only the changes: %s', (_name, messages, commands) => {
  const change = conversationCommands(wanting([question, answer]), wanting(messages));
  expect(change.commands).toMatchObject(commands);
  expect(conversationCommands(change.shown, wanting([...messages])).commands).toEqual([]);
});

it.each([
  ['data:image/png;base64,AAAA', undefined],
  ['AAAA', undefined],
  ['FILE:///cache/a.png', 'FILE:///cache/a.png'],
])('sends the preview %s to the page as %s', (previewData, sentPreview) => {
  const withPreview = wanting([{ ...question, attachments: [{ ...photo, previewData }] }]);
  for (const shown of [null, wanting([question])]) {
    const sent = JSON.stringify(conversationCommands(shown, withPreview).commands);
    expect(sent).toContain(photo.path);
    expect(/"previewData":"([^"]*)"/.exec(sent)?.[1]).toBe(sentPreview);
  }
});

it.each([
  ['a finished call', {}, { result: 'ok' }, 1],
  ['the same call read again', {}, {}, 0],
  [
    'the same answer to a second request',
    { detailStatus: 'offline' },
    { detailStatus: 'offline' },
    1,
  ],
])('sends tool calls: %s', (_name, before, now, count) => {
  const calling = (more: object) => wanting([{ ...answer, toolCalls: [{ name: 'ls', ...more }] }]);
  expect(conversationCommands(calling(before), calling(now)).commands).toHaveLength(count);
});

it.each([
  ['title', { title: 'Delete b?' }],
  ['command', { content: 'rm *a* *b*' }],
  ['choices', { permission: { id: 'p', options: [] } }],
])('sends the conversation again if the agent has changed the %s of its question', (_, change) => {
  const asking = (changed: Partial<ApprovalPendingPayload>) => {
    const texts = { title: 'Delete a?', content: 'rm *a*', source: 'claude' };
    const approval = { v: 1, type: 'approval_pending', ...texts, ...changed } as const;
    return wanting([{ ...answer, content: approval.content, approval }]);
  };
  const { commands } = conversationCommands(asking({}), asking(change));
  expect(commands).toMatchObject(wholeAgain);
});

it('sends the page only the beginning of a long result', () => {
  const calling = (result?: string) =>
    wanting([{ ...answer, toolCalls: [{ name: 'make', result }] }]);
  for (const shown of [null, calling()]) {
    const sent = JSON.stringify(conversationCommands(shown, calling('x'.repeat(5000))).commands);
    expect(sent).toContain(`"result":"${'x'.repeat(1200)}","resultLeftOut":3800`);
  }
});

it('opens a conversation, empties it and opens it again', () => {
  const opening = [{ type: 'init', initialScroll: openingScroll }];
  const steps: [WantedConversation, object[]][] = [
    [wanting([], { isLoading: true }), []],
    [wanting([]), [{ type: 'init', messages: [] }]],
    [wanting([question]), opening],
    [
      wanting([other('o', 1), question], { runPhase: 'tool_running', activeToolCallCount: 2 }),
      [{ type: 'prependMessages' }, { type: 'setRunPhase', activeToolCallCount: 2 }],
    ],
    [wanting([], { isLoading: true }), []],
    [wanting([answer], { isLoading: true }), opening],
    [wanting([]), [{ type: 'clear' }]],
    [wanting([question]), opening],
  ];
  let shown: ReturnType<typeof conversationCommands>['shown'] = null;
  for (const [wanted, commands] of steps) {
    const change = conversationCommands(shown, wanted);
    expect(change.commands).toMatchObject(commands);
    shown = change.shown;
  }
});
