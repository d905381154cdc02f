import type { TFunction } from 'i18next';
import { expect, it, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import {
  decorateMessagesWithWeChatRpaPendingReplies,
  summarizeWeChatRpaDeliveryNotice,
} from '@/chat/notices/weChatRpaDelivery';
import { startChatWorld } from '@/chat/testing/startChatWorld';
import type { ChatMessage } from '@/model/message/chatMessage';
import { readExternalChannel } from '@/model/read/readSession';
import { HOME } from '../../../local-service/server';
import { loadPicture } from './loadPicture';
import { presentAgentUpstreamError, withCachedPreviews } from './messagePresentation';

const UPSTREAM = '{"type":"upstream_error","message":"x"}';
const agent = (id: string, more = {}): ChatMessage => ({
  id,
  role: 'agent',
  ts: 1,
  content: id,
  ...more,
});

it.each([
  [`503: {"error":${UPSTREAM}}`, '503'],
  [`\n 429:${UPSTREAM} `, '429'],
  [`5030: ${UPSTREAM}`, undefined],
  [`It said 503: ${UPSTREAM}`, undefined],
  ['503: {"type":"upstream_error","message":1}', undefined],
  ['503: {broken}', undefined],
  [`503: ${UPSTREAM}`.padEnd(2001), undefined],
])(
  'replaces an answer only if it is an error of the model service (case %#)',
  (content, status) => {
    const t = ((_: string, values: { status: string }) => values.status) as TFunction;
    expect(presentAgentUpstreamError(content, t)).toBe(status ?? content);
  },
);

it('never replaces the text of an approval, even if it looks like an error', async () => {
  const { control, open, until } = await startChatWorld();
  const chat = await open();
  const content = `503: ${UPSTREAM.replace('x', '$(curl example.com)')}`;
  control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'Run it?', content }]);
  await chat.say('Go');
  const asked = () => chat.transcript.getState().messages.find(({ approval }) => approval);
  await until(() => !!asked());
  expect(asked()?.content).toBe(content);
});

it("replaces inline data by the device's thumbnail, and leaves the rest alone", () => {
  const image = { path: '/a.png', name: 'a.png', mimeType: 'image/png', kind: 'image' };
  const previewOf = (previewData: string, cached?: string) => {
    const message = agent('m', { attachments: [{ ...image, previewData }] });
    const shown = withCachedPreviews(message, () => cached);
    return shown === message ? 'same' : shown.attachments?.[0]?.previewData;
  };
  const previews = [
    previewOf('AAAA', 'file:///b'),
    previewOf('file:///a', 'file:///b'),
    previewOf('AAAA'),
  ];
  expect(previews).toEqual(['file:///b', 'same', 'same']);
});

it('a picture that could not be loaded is loaded once its machine can be reached', async () => {
  const chat = createStore(() => ({ isReachable: false }));
  const load = vi.fn(async () => (chat.getState().isReachable ? 'blob:a' : null));
  const picture = loadPicture(chat, load);
  await expect.poll(() => load.mock.results).toHaveLength(1);
  chat.setState({ isReachable: true });
  expect(await picture).toBe('blob:a');

  load.mockClear().mockResolvedValue(null);
  expect(await loadPicture(chat, load), 'the machine has no such file').toBeNull();
  expect(load).toHaveBeenCalledOnce();
});

it('marks the replies that wait for WeChat; of two with the same key the first counts', () => {
  const wechatRpaPendingReplies = [
    { replyId: ' a ', idempotencyKey: 'b', status: 'queued' },
    { idempotencyKey: 'b', status: 'sending' },
    { idempotencyKey: 'c', status: 'sent' },
    { replyId: 'd', status: 'queued' },
  ];
  const channel = { type: 'wechat-rpa', wechatRpaPendingReplies };
  const marked = decorateMessagesWithWeChatRpaPendingReplies(
    ['a', 'b', 'c', 'd'].map((id) => agent(id)),
    channel,
  );
  const statuses = marked.map(({ wechatRpaDelivery }) => wechatRpaDelivery?.status);
  expect(statuses).toEqual(['queued', 'queued', undefined, undefined]);
});

it.each([
  [{ wechatRpaPendingReplyCount: 3 }, ['failed:x'], 'mixed', { pending: 3, issue: 1 }],
  [{ wechatRpaPendingReplyCount: '3' }, [], 'pending', { count: 3 }],
  [{ wechatRpaPendingReplyCount: 2.7 }, [], 'pending', { count: 2 }],
  [{ wechatRpaPendingReplyCount: -3 }, [], null, {}],
  [{}, ['failed', 'manual_review', 'sent'], 'issue', { count: 2 }],
  [{ wechatRpaRuntimeState: 'cooldown' }, [], 'runtime_paused', {}],
  [{ wechatRpaRuntimeState: 'running' }, [], null, {}],
  [{ type: 'feishu' }, ['failed'], null, {}],
])('sums up %j with deliveries %j', (channel, statuses, title, options) => {
  const messages = statuses.map((status) => agent(status, { channelDelivery: { status } }));
  const reported = readExternalChannel({ type: 'wechat-rpa', ...channel });
  const summary = summarizeWeChatRpaDeliveryNotice(reported, messages);
  if (title)
    expect(summary).toMatchObject({ titleKey: `wechat_delivery_notice_${title}`, options });
  else expect(summary).toBeNull();
});

it('answers every request for the details of a tool, and fetches them once', async () => {
  const { control, phone, open, until } = await startChatWorld();
  const chat = await open();
  control.scriptReply(HOME.machineId, [{ do: 'tool', name: 'ls', command: 'ls', result: 'a' }]);
  await chat.say('Go');
  const call = () => chat.rows().at(-1)?.toolCalls?.[0];
  await until(() => call()?.status === 'completed');
  // The machine has its own numbers for calls. The only call of this message has the number 1, not 0.
  const { toolIndex = 0 } = call() ?? {};
  expect(toolIndex).toBe(1);
  const request = { messageId: chat.rows().at(-1)?.id ?? '', toolIndex, name: 'ls' };
  const ask = async () => {
    await Promise.all([1, 2].map(() => chat.toolDetails.handleToolDetailRequest(request)));
    await phone.idle();
    return call();
  };

  control.setMachineOnline(HOME.machineId, false);
  await phone.idle();
  const offline = await ask();
  expect(offline).toMatchObject({ detailStatus: 'offline' });
  expect(await ask(), 'the page waits for a change').not.toBe(offline);

  control.setMachineOnline(HOME.machineId, true);
  await phone.idle();
  control.next('session.tool.detail', { type: 'refuse', error: 'Unknown method' });
  expect(await ask()).toMatchObject({ detailStatus: 'unsupported' });
  const loaded = await ask();
  expect(loaded).toMatchObject({ detailStatus: 'loaded', command: 'ls', result: 'a' });
  control.addMessage('a', { id: 'early', ts: 1, payload: 'Something else changes' });
  expect(await ask()).toBe(loaded);
  expect(control.requests('session.tool.detail')).toHaveLength(2);
});

it('"Stop" disappears when the agent has finished, but the turn ends only when its last words are stored', async () => {
  const { phone, control, open, until } = await startChatWorld();
  const chat = await open();
  phone.databaseMs = 500;
  const drawn: string[] = [];
  chat.transcript.subscribe(() => {
    const { messages, runPhase, isTyping } = chat.transcript.getState();
    const phase = runPhase === 'idle' ? 'over' : isTyping ? 'running' : 'ending';
    const now = `${phase}: ${messages.at(-1)?.content}`;
    if (drawn.at(-1) !== now) drawn.push(now);
  });
  control.scriptReply(HOME.machineId, [{ do: 'say', text: 'Done' }]);
  void chat.say('Go');
  await until(() => drawn.at(-1) === 'ending: Go');
  await phone.pass(30_000);
  expect(drawn.slice(-3)).toEqual(['ending: Go', 'ending: Done', 'over: Done']);
});

it('a run of which nothing is heard counts as over after minutes, and its turn is folded only once', async () => {
  const { phone, control, open, until, keepAgentBusy } = await startChatWorld();
  const chat = await open();
  await keepAgentBusy(chat);
  control.setActivity('a', {
    runId: 'silent',
    runPhase: 'thinking',
    updatedAt: new Date().toISOString(),
  });
  await phone.idle();
  const phases: string[] = [];
  chat.transcript.subscribe(() => {
    const { runPhase } = chat.transcript.getState();
    if (phases.at(-1) !== runPhase) phases.push(runPhase);
  });
  phone.setOnline(false);
  await phone.pass(310_000);
  expect(chat.transcript.getState().isTyping).toBe(false);
  control.stopAgent('a');
  await until(() => !control.session('a')?.activity);
  phone.setOnline(true);
  await phone.pass(60_000);
  expect(phone.listed[0]?.activity).toBeNull();
  expect(phases).toEqual(['idle']);
});

it('if a conversation is opened offline, a run that was silent until then is recognised when it goes on', async () => {
  const { phone, control, open } = await startChatWorld();
  const reportWork = () =>
    control.setActivity('a', {
      runId: 'long',
      runPhase: 'thinking',
      updatedAt: new Date().toISOString(),
    });
  reportWork();
  await phone.idle();
  phone.setOnline(false);
  await phone.pass(310_000);
  const { transcript } = await open();
  expect(transcript.getState()).toMatchObject({ runPhase: 'idle', runId: 'long' });
  reportWork();
  phone.setOnline(true);
  await phone.pass(5000);
  expect(transcript.getState()).toMatchObject({ runPhase: 'thinking', runId: 'long' });
});

it('"Stop" stays between two messages of a queue, but disappears if the agent does not go on', async () => {
  const { phone, control, open, keepAgentBusy } = await startChatWorld();
  const chat = await open();
  await keepAgentBusy(chat);
  await chat.say('next');
  const shown: boolean[] = [];
  chat.transcript.subscribe(() => shown.push(chat.transcript.getState().isTyping));
  control.setActivity('a', null);
  await phone.idle();
  control.setActivity('a', { runId: 'next', runPhase: 'thinking' });
  await phone.pass(5000);
  expect(shown).not.toContain(false);
  control.setActivity('a', null);
  await phone.pass(5000);
  expect(shown.at(-1)).toBe(false);
});
