import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import type { ChatHistory } from '@/chat/history/chatHistory';
import { decorateMessagesWithWeChatRpaPendingReplies } from '@/chat/notices/weChatRpaDelivery';
import type { ChatQueue } from '@/chat/sending/chatQueue';
import type { ChatSession } from '@/chat/session/chatSession';
import type { Attachment } from '@/model/message/attachment';
import type { ChatMessage } from '@/model/message/chatMessage';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import type { RunPhase } from '@/model/session/session';
import { useChatStore } from '@/model/stores/chatStore';
import { deepEqual } from '@/model/value/deepEqual';
import { withoutPendingCardMessages } from '@/sync/outbound/pendingCards';
import { withFailedRuns } from './failedRuns';
import { presentAgentUpstreamError } from './presentAgentUpstreamError';
import { createQueueShadowFilter } from './queueShadows';
import { type ToolDetails, withToolDetails } from './toolDetails';
import { withCachedPreviews } from './withCachedPreviews';

export interface TranscriptPorts {
  getCachedPreview(machineId: string | undefined, image: Attachment): string | undefined;
  t: TFunction;
}

export interface TranscriptState {
  messages: readonly ChatMessage[];
  /** Of the turn as it is drawn, which ends with its last words. */
  runPhase: RunPhase;
  /** Whether the agent is at work, which ends at once. */
  isTyping: boolean;
  /** Only until there is a first picture. */
  isLoading: boolean;
  loadFailed: boolean;
}

interface Sources {
  history: ChatHistory;
  queue: ChatQueue;
  toolDetails: ToolDetails;
}

/**
 * The conversation as it is drawn. While the chat is covered or reads its history anew, the last
 * picture stays. A message that looks as before stays the same object, and so does the list.
 */
export function createChatTranscript(
  chat: ChatSession,
  { history, queue, toolDetails }: Sources,
  { getCachedPreview, t }: TranscriptPorts,
) {
  const store = createStore<TranscriptState>(() => ({
    messages: [],
    runPhase: 'idle',
    isTyping: false,
    isLoading: true,
    loadFailed: false,
  }));
  const withoutQueueShadows = createQueueShadowFilter();
  let end = () => {};

  function present(message: ChatMessage): ChatMessage {
    const { machineId } = chat.getState();
    const previewed = withCachedPreviews(message, (image) => getCachedPreview(machineId, image));
    const detailed = withToolDetails(previewed, toolDetails.getState().overlays);
    if (message.role !== 'agent' || message.approval) return detailed;
    const content = presentAgentUpstreamError(message.content, t);
    return content === message.content ? detailed : { ...detailed, content };
  }

  function shape(stored: readonly ChatMessage[]): readonly ChatMessage[] {
    const before = store.getState().messages;
    const drawn = new Map(before.map((message) => [message.id, message]));
    const cards = queue.getState().controllablePending;
    const rows = withoutPendingCardMessages(
      withoutQueueShadows(stored, useChatStore.getState().queue, cards),
      cards,
    );
    const messages = decorateMessagesWithWeChatRpaPendingReplies(
      withFailedRuns(rows).map(present),
      chat.getState().session?.externalChannel,
    ).map((message) => {
      const known = drawn.get(message.id);
      return known && deepEqual(known, message) ? known : message;
    });
    const isSame = messages.length === before.length && messages.every((m, i) => m === before[i]);
    return isSame ? before : messages;
  }

  function draw(): void {
    const { messages, runPhase, isTyping, loading, sessionLoadFailed } = useChatStore.getState();
    if (!history.getState().isPresented || !chat.isShown() || loading) return;
    // A finished turn folds around its answer, so it stays open until the last words are there.
    const isEnding = runPhase === 'idle' && history.getState().isFinishing;
    const next: TranscriptState = {
      messages: shape(messages),
      runPhase: isEnding ? 'streaming_text' : runPhase,
      isTyping,
      isLoading: false,
      loadFailed: sessionLoadFailed,
    };
    const shown = store.getState();
    const fields = Object.keys(next) as (keyof TranscriptState)[];
    if (fields.some((field) => next[field] !== shown[field])) store.setState(next);
  }

  /** Once for all that changes together: the steps in between are nothing to show. */
  let isDue = false;
  function drawSoon(): void {
    if (isDue) return;
    isDue = true;
    queueMicrotask(() => {
      isDue = false;
      draw();
    });
  }

  return {
    ...readable(store),
    start(): void {
      const sources = [useChatStore, chat, history, queue, toolDetails];
      end = endAll(...sources.map((source) => source.subscribe(drawSoon)));
    },
    stop: () => end(),
  };
}
