import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { i18n } from '@/i18n/setup';
import type { ChatMessage } from '@/model/message/chatMessage';
import { readable } from '@/model/screen/screenModel';
import type { RunPhase } from '@/model/session/session';
import type { TranscriptState } from './chatTranscript';
import { createReplyAnnouncer } from './replyAnnouncer';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** "q1" is a question, "a1" the answer to it, "a1!" the same with its last words. */
function toMessage(word: string): ChatMessage {
  const role = word.startsWith('q') ? 'user' : 'agent';
  const content = word.endsWith('!') ? `**All** of ${word.slice(0, 2)}` : word;
  return { id: word.slice(0, 2), role, ts: 0, content };
}

function listen(isLookedAt = true) {
  const heard: string[] = [];
  const store = createStore<TranscriptState>(() => ({
    messages: [],
    runPhase: 'idle',
    isTyping: false,
    isLoading: true,
    loadFailed: false,
  }));
  const announcer = createReplyAnnouncer(
    { getState: () => ({ agentName: 'Codex' }) } as never,
    readable(store),
    () => isLookedAt,
    { announce: (text) => heard.push(text), t: i18n.getFixedT('en') },
  );
  announcer.start();
  return {
    heard,
    stop: announcer.stop,
    /** The conversation as it is drawn next. */
    show(words: string, runPhase: RunPhase = 'idle', more: Partial<ChatMessage> = {}): void {
      const known = new Map(store.getState().messages.map((held) => [held.content, held]));
      const messages = words.split(' ').map((word) => {
        const message = toMessage(word);
        return known.get(message.content) ?? message;
      });
      const last = messages.pop();
      if (last) messages.push(Object.keys(more).length ? { ...last, ...more } : last);
      store.setState({ messages, runPhase, isLoading: false });
    },
    pass: () => vi.advanceTimersByTime(5000),
  };
}

it('tells of a reply once, when its run is over and its last words have come', () => {
  const { heard, show, pass } = listen();
  show('q1 a1');
  pass();
  // The news of a run may come before its question.
  show('q1 a1', 'thinking');
  pass();
  show('q1 a1 q2', 'thinking');
  show('q1 a1 q2 a2', 'streaming_text');
  pass();
  expect(heard).toEqual([]);

  show('q1 a1 q2 a2');
  vi.advanceTimersByTime(500);
  show('q1 a1 q2 a2!');
  pass();
  show('q0 a0 q1 a1 q2 a2!');
  show('q0 a0 q1 a1 q2 a2! a3');
  pass();
  expect(heard).toEqual(['Codex answered: All of a2']);
});

it('tells of a reply although the next run has begun', () => {
  const { heard, show, pass } = listen();
  show('q1 a1', 'streaming_text');
  show('q1 a1! q2', 'thinking');
  show('q1 a1! q2 a2', 'streaming_text');
  pass();
  expect(heard).toEqual(['Codex answered: All of a1']);
  show('q1 a1! q2 a2!');
  pass();
  expect(heard).toEqual(['Codex answered: All of a1', 'Codex answered: All of a2']);
});

it('what the phone has missed is no news when the chat opens', () => {
  const { heard, show, pass } = listen();
  show('q1 a1');
  show('q1 a1 q2 a2 q3 a3');
  pass();
  expect(heard).toEqual([]);
});

it('a run that has failed without a word is told of too', () => {
  const { heard, show, pass } = listen();
  show('q1', 'thinking');
  show('q1', 'idle', { status: 'run_failed' });
  pass();
  expect(heard).toEqual(['Something went wrong']);
});

it('nothing is said to somebody who does not look, or has closed the chat', () => {
  const away = listen(false);
  away.show('q1 a1', 'streaming_text');
  away.show('q1 a1!');
  const closed = listen();
  closed.show('q1 a1', 'streaming_text');
  closed.show('q1 a1!');
  closed.stop();
  away.pass();
  expect([...away.heard, ...closed.heard]).toEqual([]);
});
