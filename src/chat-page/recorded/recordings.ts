/*
 * Collects the recorded conversations into one list, each with a title and the run phase it is
 * shown in. The steps become messages while this module loads, so their times count back from that
 * moment and not from when a recording is opened.
 */
import type { ChatWebViewMessage } from '@/chat-page/channel';
import { attachments } from '@/chat-page/recorded/attachments';
import { longAnswer, manyTurns } from '@/chat-page/recorded/long';
import { agent, conversation, user } from '@/chat-page/recorded/messages';
import { code, languages, maths, short } from '@/chat-page/recorded/prose';
import { sendStates, workers } from '@/chat-page/recorded/states';
import { running, tools } from '@/chat-page/recorded/tools';
import type { RunPhase } from '@/model/session/session';

export interface Recording {
  /**
   * Also the prefix of the message ids, as in "short-0", so two recordings with the same id would
   * share message ids.
   */
  id: string;
  title: string;
  messages: ChatWebViewMessage[];
  runPhase: RunPhase;
}

/**
 * An answer long enough to scroll, listed below with a phase in which text is still arriving.
 */
const streaming = [user('Walk me through the upload code, file by file.'), agent(longAnswer(6000))];

/**
 * The phase is "idle" unless one is given, as for the streaming and the running conversation.
 */
const recording = (
  id: string,
  title: string,
  steps: Parameters<typeof conversation>[1],
  runPhase: RunPhase = 'idle',
): Recording => ({ id, title, messages: conversation(id, steps), runPhase });

/** Conversations that together contain everything that the page can draw. */
export const recordings: Recording[] = [
  recording('short', 'Short', short),
  recording('long', '500 turns', manyTurns(500)),
  recording('streaming', 'Streaming', streaming, 'streaming_text'),
  recording('tools', 'Tools', tools),
  recording('running', 'Running', running, 'tool_running'),
  recording('attachments', 'Attachments', attachments),
  recording('maths', 'Maths', maths),
  recording('code', 'Code', code),
  recording('languages', 'Languages', languages),
  recording('workers', 'Workers', workers),
  recording('send-states', 'Send states', sendStates),
];
