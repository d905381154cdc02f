import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { startChatWorld } from '@/chat/testing/startChatWorld';
import { i18n } from '@/i18n/setup';
import type { ChatMessage } from '@/model/message/chatMessage';
import { readable } from '@/model/screen/screenModel';
import type { RunPhase } from '@/model/session/session';
import type { AgentStep } from '../../../local-service/daemon/agent';
import { HOME } from '../../../local-service/server';
import type { TranscriptState } from './chatTranscript';
import { createReplyAnnouncer } from './replyAnnouncer';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** "q1" is a question, "a1" the answer to it, "a1!" the answer with its last words. */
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
    {
      ...readable(createStore(() => ({ isCatchingUp: false }) as never)),
      isLookedAt: () => isLookedAt,
    },
    { announce: (text) => heard.push(text), t: i18n.getFixedT('en') },
  );
  announcer.start();
  return {
    heard,
    stop: announcer.stop,
    /** Draws the conversation anew. `more` changes the last message. */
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

it('announces a reply once, when its run is over and its last words have arrived', () => {
  const { heard, show, pass } = listen();
  show('q1 a1');
  pass();
  // A run may be reported before its question.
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

it('announces a reply even if the next run has begun', () => {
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

it('replies that the phone has missed are not announced when the chat opens', () => {
  const { heard, show, pass } = listen();
  show('q1 a1');
  show('q1 a1 q2 a2 q3 a3');
  pass();
  expect(heard).toEqual([]);
});

it('announces nothing while the chat is out of sight, or after it was closed', () => {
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

describe('with a machine', () => {
  beforeEach(() => void vi.useRealTimers());

  async function start() {
    const heard: string[] = [];
    const world = await startChatWorld();
    const announce = (text: string) => void heard.push(text);
    const chat = await world.open('a', { ports: { announce, t: i18n.getFixedT('en') } });
    return { ...world, chat, heard, isOver: () => world.control.session('a')?.activity === null };
  }

  it.each<[string, AgentStep[], string]>([
    [
      'after some words',
      [
        { do: 'say', text: 'First' },
        { do: 'fail', text: '' },
      ],
      '',
    ],
    ['without a word', [{ do: 'fail', text: '' }], ''],
    ['and says why', [{ do: 'fail', text: 'No credit left' }], '\nNo credit left'],
  ])('announces an error, not an answer, if the agent fails %s', async (_, steps, reason) => {
    const { chat, control, phone, until, heard, isOver } = await start();
    control.scriptReply(HOME.machineId, steps);
    await chat.say('Go');
    await until(isOver);
    await phone.pass(5000);
    expect(heard).toEqual([`Something went wrong${reason}`]);
  });

  it('waits for a reply whose end arrives long after the end of its run was reported', async () => {
    const { chat, control, phone, until, heard, isOver } = await start();
    const allowed: AgentStep[] = [{ do: 'say', text: 'All is well.' }];
    const question: AgentStep = { do: 'ask', title: 'Look?', content: 'ls', allowed };
    control.scriptReply(HOME.machineId, [{ do: 'say', text: 'I shall look.' }, question]);
    await chat.say('Go');
    await until(chat.question);
    phone.disturb = ({ name }) => (name === 'session.body.replica.delta' ? 4000 : 'pass');
    void chat.choose('allow_once');
    await until(isOver);
    await phone.pass(10_000);
    expect(heard).toEqual(['Claude answered: All is well.']);
  });
});
