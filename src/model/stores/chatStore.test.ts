import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { ChatMessage, ChatQueueEntry, ChatQueueSnapshot } from '@/model/message/chatMessage';
import { PENDING_CHAT_RUN_ID, useChatStore } from '@/model/stores/chatStore';

const store = useChatStore.getState;
const ids = () => store().messages.map(({ id }) => id);
const find = (id: string) => store().messages.find((message) => message.id === id);

function message(id: string, ts: number, fields: Partial<ChatMessage> = {}): ChatMessage {
  return { id, role: 'user', ts, content: id, ...fields };
}

function queue(...pending: Partial<ChatQueueEntry>[]): ChatQueueSnapshot {
  return {
    protocolVersion: 2,
    dataEpoch: 2,
    daemonInstallationId: 'd1',
    sessionId: 's1',
    pending: pending.map((entry, index) => ({
      id: `q${index}`,
      sessionId: 's1',
      text: 'queued',
      createdAt: '2026-03-01T10:00:00.000Z',
      ...entry,
    })),
  };
}

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  store().clear();
  store().setSessionId('s1');
});

describe('messages', () => {
  it('are sorted by time, without duplicates and empty ones', () => {
    store().setMessages([
      message('b', 2),
      message('a', 3),
      message('a', 1),
      message('x', 0, { content: '' }),
    ]);
    expect(store().messages).toEqual([message('a', 1), message('b', 2)]);
    store().prependMessages([message('b', 0), message('c', 0)]);
    store().addMessage(message('a', 9));
    store().addMessage(message('d', 1));
    expect(ids()).toEqual(['c', 'a', 'd', 'b']);
  });

  it('are replaced by id, and removed if the new message has nothing to show', () => {
    store().setMessages([message('a', 1), message('b', 2)]);
    store().upsertMessages([
      message('a', 3, { content: 'moved' }),
      message('b', 2, { content: '' }),
      message('c', 2, { content: '', thinking: 'hm' }),
    ]);
    expect(ids()).toEqual(['c', 'a']);
    expect(find('a')?.content).toBe('moved');
    const before = store();
    store().upsertMessages(before.messages);
    store().upsertMessage(message('unknown', 1, { content: '' }));
    expect(store()).toBe(before);
  });

  it('lose their error when they are sent again', () => {
    store().setMessages([message('a', 1)]);
    store().updateMessageError('a', { type: 'agent_error', message: 'no' });
    expect(find('a')?.status).toBe('error');
    store().clearMessageError('a');
    expect(find('a')).toEqual(message('a', 1, { status: 'sending' }));
  });
});

describe('queue', () => {
  it('marks the messages that wait, unmarks those that no longer wait, and does not change sent ones', () => {
    store().setMessages([
      message('released', 1, { queueMessageId: 'old', status: 'sending' }),
      message('waiting', 2, { status: 'uncertain' }),
      message('sent', 3, { status: 'sent' }),
    ]);
    store().setQueue(
      queue(
        { clientMessageId: 'waiting', text: 'edited' },
        { clientMessageId: 'sent' },
        { clientMessageId: 'elsewhere' },
      ),
    );
    expect(find('released')).toEqual(message('released', 1, { status: 'sending' }));
    expect(find('waiting')).toMatchObject({
      content: 'edited',
      status: 'sending',
      queueMessageId: 'q0',
    });
    expect(find('sent')).toEqual(message('sent', 3, { status: 'sent' }));
    expect(find('elsewhere')).toMatchObject({ status: 'sending', queueMessageId: 'q2' });

    store().removeQueuedMessage('q0');
    expect(find('waiting')).toBeUndefined();
    expect(store().queue?.pending.map(({ id }) => id)).toEqual(['q1', 'q2']);
    store().setQueue(null);
    expect(store().messages.some(({ queueMessageId }) => queueMessageId)).toBe(false);
  });

  it('of another conversation is ignored', () => {
    const before = store();
    store().setQueue({ ...queue({}), sessionId: 's2' });
    expect(store()).toBe(before);
  });
});

describe('run phase', () => {
  const ago = (ms: number) => new Date(Date.now() - ms).toISOString();

  it('is "thinking" after a message was sent, until the agent has reported its run', () => {
    store().startPendingRun({ id: 'm1', role: 'user', ts: 1, content: 'Go' });
    store().restoreRunPhase(null);
    expect(store()).toMatchObject({ isTyping: true, currentRunId: PENDING_CHAT_RUN_ID });

    store().restoreRunPhase({ runId: 'r1', runPhase: 'tool_running', updatedAt: ago(0) });
    store().startPendingRun({ id: 'm1', role: 'user', ts: 1, content: 'Go' });
    store().clearPendingRun();
    expect(store()).toMatchObject({ runPhase: 'tool_running', isTyping: true, currentRunId: 'r1' });
  });

  it('is "idle" if the run was last reported five minutes ago', () => {
    const activity = { runId: 'r1', runPhase: 'streaming_text' } as const;
    store().restoreRunPhase({ ...activity, updatedAt: ago(1000) });
    store().restoreRunPhase({ ...activity, updatedAt: ago(301_000) });
    expect(store()).toMatchObject({ runPhase: 'idle', isTyping: false, currentRunId: null });
  });
});
