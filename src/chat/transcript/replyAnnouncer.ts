import type { TFunction } from 'i18next';
import type { ChatSession } from '@/chat/session/chatSession';
import { type ChatMessage, isToolMessage } from '@/model/message/chatMessage';
import { spokenText } from '@/model/message/spokenText';
import type { ScreenModel } from '@/model/screen/screenModel';
import { endAll, whenever } from '@/model/screen/whenever';
import type { TranscriptState } from './chatTranscript';

export interface AnnouncerPorts {
  /** Has a screen reader say something. */
  announce(text: string): void;
  t: TFunction;
}

/** The last words of a reply may come after the news that its run has ended. */
const LAST_WORDS_MS = 1000;

type Messages = readonly ChatMessage[];

const isQuestion = ({ role }: ChatMessage) => role === 'user';

/** Words of the agent that end a turn, or a message whose run has failed without any. */
const isOutcome = (message: ChatMessage) =>
  message.status === 'run_failed' ||
  (!isQuestion(message) &&
    !message.approval &&
    !isToolMessage(message) &&
    (!!message.content || !!message.attachments?.length || message.status === 'error'));

/** A turn is known by its question. The loaded history may begin in the middle of one. */
const turnOf = (messages: Messages) => messages.findLast(isQuestion)?.id ?? '';

/**
 * Announces the agent's reply when its run is over. A growing reply would be read out again and again.
 * Only replies to runs that the open chat has seen are announced, and each of them once.
 */
export function createReplyAnnouncer(
  chat: Pick<ChatSession, 'getState'>,
  transcript: ScreenModel<TranscriptState>,
  isLookedAt: () => boolean,
  { announce, t }: AnnouncerPorts,
) {
  /** Turns that were seen running, and whose reply is still to be announced. */
  const awaited = new Set<string>();
  /** Outcomes that were told of, or were there before. */
  const known = new Set<string>();
  let end = () => {};

  function runningTurn(): string | null {
    const { messages, runPhase } = transcript.getState();
    return runPhase === 'idle' || messages.length === 0 ? null : turnOf(messages);
  }

  /** The newest outcome of a turn that is over. */
  function newestOutcome(): ChatMessage | undefined {
    const { messages, runPhase } = transcript.getState();
    const running = runPhase === 'idle' ? messages.length : messages.findLastIndex(isQuestion);
    return messages.slice(0, Math.max(0, running)).findLast(isOutcome);
  }

  function describe({ status, content, attachments = [] }: ChatMessage): string {
    const names = attachments.map(({ name }) => name).join(', ');
    const text = status === 'run_failed' ? '' : spokenText(content) || names;
    const agent = chat.getState().agentName;
    return text ? t('chat_reply_announced', { agent, text }) : t('error');
  }

  function take([outcome]: readonly [ChatMessage | undefined]) {
    if (!outcome || known.has(outcome.id)) return;
    const { messages } = transcript.getState();
    const turn = turnOf(messages.slice(0, messages.indexOf(outcome) + 1));
    if (!awaited.has(turn)) return known.add(outcome.id);
    const timer = setTimeout(() => {
      known.add(outcome.id);
      awaited.delete(turn);
      if (isLookedAt()) announce(describe(outcome));
    }, LAST_WORDS_MS);
    return () => clearTimeout(timer);
  }

  return {
    start(): void {
      end = endAll(
        whenever(
          [transcript],
          () => [runningTurn()],
          ([turn]) => turn !== null && awaited.add(turn),
        ),
        whenever([transcript], () => [newestOutcome()], take),
      );
    },
    stop: () => end(),
  };
}
