import { expect, it } from 'vitest';
import type { ChatWebViewMessage } from '@/chat-page/channel';
import { Conversation } from '@/chat-page/page/conversation';
import { attachmentsHtml } from '@/chat-page/page/message/attachments';
import { changeMessage, type MessageChange } from '@/chat-page/page/message/changeMessage';

const message = (id: string, ts: number): ChatWebViewMessage => ({
  id,
  role: 'agent',
  ts,
  content: '',
  ephemeralFailure: false,
});

it('sorts new messages by their time, after existing ones of the same time', () => {
  const conversation = new Conversation();
  conversation.replace([message('a', 10), message('b', 20)]);
  conversation.add([message('c', 30), message('d', 10), message('e', 20)]);
  expect(conversation.getMessages().map(({ id }) => id)).toEqual(['a', 'd', 'b', 'e', 'c']);
});

it('a finished turn stays folded when the next run is reported before the message that started it', () => {
  const conversation = new Conversation();
  const states: boolean[] = [];
  const note = () => states.push(conversation.isTurnOpen());
  conversation.setRun({ runPhase: 'thinking', runId: 'first' });
  conversation.replace([message('a', 10)]);
  note();
  conversation.setRun({ runPhase: 'idle', runId: 'first' });
  note();
  for (const runPhase of ['thinking', 'tool_running'] as const) {
    conversation.setRun({ runPhase, runId: 'next' });
    note();
  }
  conversation.add([message('b', 20)]);
  note();
  expect(states).toEqual([true, false, false, false, true]);
});

it('a run that counted as over after a long silence shows its steps again when it goes on', () => {
  const conversation = new Conversation();
  conversation.replace([message('a', 10)]);
  conversation.setRun({ runPhase: 'thinking', runId: 'run' });
  conversation.add([message('b', 20)]);
  conversation.setRun({ runPhase: 'idle', runId: 'run' });
  expect(conversation.isTurnOpen()).toBe(false);
  conversation.setRun({ runPhase: 'thinking', runId: 'run' });
  expect(conversation.isTurnOpen()).toBe(true);
});

it('the newest report on a waiting worker is marked, and only the rows that change are drawn again', () => {
  const conversation = new Conversation();
  const report = (id: string, ts: number, worker: string) => ({
    ...message(id, ts),
    content: `[Agent 执行中 · Task](vantorel://session/sess_worker_${worker})`,
  });
  const messages = [report('a', 1, '1'), report('b', 2, '1'), report('c', 3, '2'), message('d', 4)];
  conversation.replace(messages);
  /** The marked messages, and after "/" those that are drawn again. */
  function after(change: () => void): string {
    const before = new Map(messages.map((each) => [each, conversation.versionOf(each)]));
    change();
    const ids = (of: (each: ChatWebViewMessage) => boolean) =>
      conversation
        .getMessages()
        .filter(of)
        .map(({ id }) => id)
        .join('');
    const isRedrawn = (each: ChatWebViewMessage) =>
      before.has(each) && before.get(each) !== conversation.versionOf(each);
    return `${ids(conversation.isWaitingReport)}/${ids(isRedrawn)}`;
  }
  expect([
    after(() => conversation.setWaitingWorkers(['sess_worker_1', 'sess_worker_elsewhere'])),
    after(() => conversation.add([report('e', 5, '1')])),
    after(() => conversation.setWaitingWorkers([])),
  ]).toEqual(['b/b', 'e/b', '/']);
});

const preview = { type: 'updateAttachmentPreview', msgId: 'a', name: '', mimeType: '' } as const;

it.each<[string, MessageChange, object | null]>([
  ['ignores an invalid time', { type: 'updateTimestamp', msgId: 'a', ts: Number.NaN }, null],
  ['ignores a failed preview', { ...preview, path: 'a.png', previewUrl: null }, null],
  [
    'adds the preview of an image that only the text refers to',
    { ...preview, path: 'C:\\shots\\a.png', previewUrl: 'blob:1' },
    {
      attachments: [{ name: 'a.png', mimeType: 'image/png', kind: 'image', previewData: 'blob:1' }],
    },
  ],
  [
    "adds a tool's details and keeps its result",
    { type: 'updateToolDetail', msgId: 'a', command: 'ls' },
    { toolCalls: [{ name: 'shell', result: 'ok', command: 'ls', detailStatus: 'loaded' }] },
  ],
])('a change of a message: %s', (_name, change, changed) => {
  const held = { ...message('a', 10), toolCalls: [{ name: 'shell', result: 'ok' }] };
  const before = structuredClone(held);
  expect(changeMessage(held, change)).toBe(!!changed);
  expect(held).toMatchObject(changed ?? before);
});

it("keeps the text's images in their order, whichever thumbnail arrives first", () => {
  const held = { ...message('a', 10), content: '![](1.png) ![](2.png)' };
  changeMessage(held, { ...preview, path: '2.png', previewUrl: 'blob:2' });
  expect(attachmentsHtml(held)).toMatch(/path="1\.png".*path="2\.png".*src="blob:2"/);
});
