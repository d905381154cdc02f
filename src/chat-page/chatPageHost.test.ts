import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ChatWebViewCommand } from '@/chat-page/channel';
import { ChatPageHost, type ChatPageInputs } from '@/chat-page/chatPageHost';
import type { ChatMessage } from '@/model/message/chatMessage';
import { copyText } from '@/platform/clipboard';
import { openUrl } from '@/platform/openUrl';
import { lightColors } from '@/ui/theme/theme';

vi.mock('@/platform/openUrl', () => ({ openUrl: vi.fn(() => Promise.reject(new Error('none'))) }));
vi.mock('@/platform/clipboard', () => ({ copyText: vi.fn(async () => {}) }));

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
});

const message = (id: string, ts: number): ChatMessage => ({ id, role: 'agent', ts, content: id });

function hosting(given: Partial<ChatPageInputs> = {}) {
  let inputs: ChatPageInputs = {
    messages: [message('a', 1)],
    runPhase: 'idle',
    isLoading: false,
    colors: lightColors,
    isDark: false,
    fontCss: '',
    visible: true,
    waitingWorkers: [],
    ...given,
  };
  const posted: ((ChatWebViewCommand | { type: 'font' }) & { at: number })[] = [];
  const frame = {
    post: (text: string) => posted.push({ ...JSON.parse(text), at: Date.now() }),
    inject: () => posted.push({ type: 'font', at: Date.now() }),
  };
  const host = new ChatPageHost(() => frame, inputs);
  return {
    host,
    /** What was posted since the last call. */
    taken: () => posted.splice(0),
    says: (event: object) => host.receive(JSON.stringify(event)),
    update(more: Partial<ChatPageInputs>) {
      inputs = { ...inputs, ...more };
      host.update(inputs);
    },
  };
}

const types = (commands: { type: string }[]) => commands.map(({ type }) => type);

it('sends nothing until the page is ready, and requests a confirmation only after the messages', () => {
  const { says, taken, update } = hosting({ presentationToken: 't' });
  update({ scrollCommand: { action: 'top', id: 1 } });
  expect(taken()).toEqual([]);
  says({ type: 'ready' });
  const first = [
    'font',
    'scrollToTop',
    'setWaitingWorkers',
    'init',
    'ackPresentation',
    'setSpeakers',
    'setTheme',
  ];
  expect(types(taken())).toEqual(first);
  update({ loadingOlder: true });
  expect(taken()).toEqual([]);
  update({ messages: [message('a', 1), message('b', 2)], fontCss: 'p{}' });
  expect(types(taken())).toEqual(['font', 'addMessage', 'ackPresentation']);
});

it('requests the confirmation at growing intervals until the read mark is accepted', () => {
  const { says, taken, update } = hosting();
  says({ type: 'ready' });
  taken();
  update({ presentationToken: 't' });
  vi.advanceTimersByTime(18_000);
  update({ presentationToken: null });
  vi.advanceTimersByTime(60_000);
  expect(taken().map(({ at }) => at)).toEqual([0, 500, 1500, 3500, 7500, 12_500, 17_500]);
});

it('requests no confirmation in the background, from a lost page or after the conversation was closed', () => {
  const { host, says, taken, update } = hosting({ presentationToken: 't' });
  const quiet = () => {
    taken();
    vi.advanceTimersByTime(60_000);
    expect(taken()).toEqual([]);
  };
  says({ type: 'ready' });
  update({ visible: false });
  quiet();
  update({ visible: true });
  expect(types(taken())).toEqual(['ackPresentation']);
  host.pageLost();
  quiet();
  says({ type: 'ready' });
  host.close();
  quiet();
});

it('reports a page that does not start, but not in the background or after the page is ready', () => {
  const { host, says, update } = hosting();
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return host.isOverdue.getState();
  };
  host.pageLost();
  expect(after(19_000)).toBe(false);
  update({ visible: false });
  expect(after(60_000)).toBe(false);
  update({ visible: true });
  expect(after(19_000)).toBe(false);
  host.pageLost();
  expect(after(1000)).toBe(true);
  host.awaitNewPage();
  expect(after(0)).toBe(false);
  says({ type: 'ready' });
  expect(after(60_000)).toBe(false);
  host.pageFailed();
  expect(after(0)).toBe(false);
  host.pageLost();
  host.pageFailed();
  expect(after(0)).toBe(true);
});

it.each([
  [{ scrollTop: 10, distanceFromBottom: 151 }, 'position'],
  [{ scrollTop: 10, distanceFromBottom: 150 }, 'bottom'],
  [{ scrollTop: 0, distanceFromBottom: 900 }, 'bottom'],
  [{ scrollTop: Number.POSITIVE_INFINITY, distanceFromBottom: 900 }, 'bottom'],
])('a conversation that was left at %o opens at "%s"', (initialScrollPosition, kind) => {
  const { says, taken } = hosting({ initialScrollPosition });
  says({ type: 'ready' });
  expect(taken()[2]).toMatchObject({ type: 'init', initialScroll: { kind } });
});

it("sends the newest messages and the reader's place to the page that replaces a lost one", () => {
  const onScrollState = vi.fn();
  const { host, says, taken, update } = hosting({ onScrollState });
  const position = { scrollTop: 0, distanceFromBottom: 900, place: { messageId: 'a', top: 8 } };
  says({ type: 'ready' });
  says({ type: 'scrollState', distanceFromTop: 0, ...position });
  says({ type: 'scrollState', distanceFromTop: 0, ...position });
  expect(onScrollState.mock.calls).toEqual([
    [900, true, 0, 0, position.place],
    [900, false, 0, 0, position.place],
  ]);

  host.pageLost();
  update({ messages: [message('a', 1), message('b', 2)] });
  taken();
  says({ type: 'ready' });
  expect(taken()[2]).toMatchObject({
    messages: [{ id: 'a' }, { id: 'b' }],
    initialScroll: position,
  });

  update({ messages: [], isLoading: true });
  update({ messages: [message('other', 1)] });
  expect(taken()).toMatchObject([{ initialScroll: { kind: 'bottom' } }]);
});

it.each([
  ['vantorel://session/sess_worker_%41', { session: 'sess_worker_A' }],
  ['vantorel://session/sess_1', {}],
  ['https://example.com/room', { screen: true }],
  ['https://example.com/', { screen: true, system: true }],
])('opens the right target for a press on %s', (url, target) => {
  const onSessionPress = vi.fn();
  const onLinkPress = vi.fn((pressed: string) => pressed.endsWith('/room'));
  hosting({ onSessionPress, onLinkPress }).says({ type: 'linkPress', url });
  expect({
    session: onSessionPress.mock.calls[0]?.[0],
    screen: onLinkPress.mock.calls.length > 0 || undefined,
    system: vi.mocked(openUrl).mock.calls.length > 0 || undefined,
  }).toEqual(target);
});

it('ignores invalid events, and an empty text to copy', () => {
  const { host, says } = hosting();
  for (const text of ['{', 'null', '{"type":"toString"}', '{"type":"linkPress"}'])
    host.receive(text);
  says({ type: 'copyCode', code: '' });
  says({ type: 'copyMessage', text: 'Hi' });
  expect(vi.mocked(copyText).mock.calls).toEqual([['Hi']]);
  expect(openUrl).not.toHaveBeenCalled();
});

it.each([
  [async () => 'file:///cache/a.jpg', 'file:///cache/a.jpg'],
  [async () => 'data:image/png;base64,AAAA', null],
  [() => Promise.reject(new Error('offline')), null],
])('answers a request for a preview (%#)', async (load, previewUrl) => {
  const { says, taken } = hosting({
    onAttachmentPreviewRequest: async (_, show) => show(await load()),
  });
  const image = { path: '/a.png', name: 'a.png', mimeType: 'image/png' };
  says({ type: 'ready' });
  says({ type: 'attachmentPreviewRequest', messageId: 'a', ...image });
  await vi.runAllTimersAsync();
  expect(taken().at(-1)).toMatchObject({ msgId: 'a', ...image, previewUrl });
});

it('matches long screenshots to their requests and leaves no request waiting', async () => {
  const { host, says, taken } = hosting();
  says({ type: 'ready' });
  const asked = [1, 2, 3].map(() => host.captureLongScreenshot().catch(({ message }) => message));
  const [first, second] = taken().flatMap((sent) => ('requestId' in sent ? sent.requestId : []));
  const image = { dataUrl: 'data:image/png;base64,', width: 1, height: 2 };
  says({ type: 'longScreenshot', requestId: second, ...image });
  says({ type: 'longScreenshotError', requestId: first, error: '' });
  vi.advanceTimersByTime(12_000);
  asked.push(host.captureLongScreenshot().catch(({ message }) => message));
  host.close();
  expect(await Promise.all(asked)).toEqual(['capture_failed', image, 'timeout', 'unmounted']);
  expect(vi.getTimerCount()).toBe(0);
});
