import { createStore } from 'zustand/vanilla';
import type { ChatSession } from '@/chat/session/chatSession';
import { filesUnderWay } from '@/chat/uploads/filesUnderWay';
import { currentOnly } from '@/model/async/currentOnly';
import { composeAttachmentMessageContent } from '@/model/message/attachment';
import {
  type ChatQueueEntry,
  type ChatQueueSnapshot,
  queuedContent,
} from '@/model/message/chatMessage';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { readable } from '@/model/screen/screenModel';
import { endAll, whenever } from '@/model/screen/whenever';
import { useChatStore } from '@/model/stores/chatStore';
import { deepEqual } from '@/model/value/deepEqual';
import {
  getChatOutboundMessages,
  subscribeChatOutboundMessages,
} from '@/storage/documents/chatOutbound';
import { advanceOutgoingMessage } from '@/sync/outbound/advanceOutgoingMessage';
import { mutateActiveChatSession } from '@/sync/outbound/mutateActiveChatSession';
import type { OutgoingMessageEvent } from '@/sync/outbound/outgoingMessage';
import type { ChatSender } from './chatSender';
import { contentsOfMessage, toPersistedDraftAttachments } from './composerContents';
import type { ComposerDraft } from './composerDraft';
import { dropFromQueue } from './dropFromQueue';
import { type QueuedMessageCard, queuedMessageCards } from './queuedMessageCards';
import { queueOfAnswer } from './queueOfAnswer';

interface ChatQueueState {
  controllablePending: readonly QueuedMessageCard[];
  /** The cards that wait on this phone, not on the machine. */
  localPendingIds: ReadonlySet<string>;
  queueAction: { id: string; kind: 'delete' | 'promote' } | null;
  queueActionFailed: boolean;
  editingQueueMessageId: string | null;
}

/** The queue is requested again this often. Otherwise a lost event of the queue would go unnoticed. */
const REFRESH_MS = 45_000;

export type ChatQueue = ReturnType<typeof createChatQueue>;

/** The messages that wait for the agent or for a connection, and what can be done with them. */
export function createChatQueue(
  chat: ChatSession,
  sender: ChatSender,
  draft: ComposerDraft,
  focusInput: () => void,
) {
  const { accountId, sessionId } = chat;
  const store = createStore<ChatQueueState>(() => ({
    controllablePending: [],
    localPendingIds: new Set(),
    queueAction: null,
    queueActionFailed: false,
    editingQueueMessageId: null,
  }));
  const snapshot = () => (chat.isShown() ? useChatStore.getState().queue : null);
  const findEntry = (id: string | null) => snapshot()?.pending.find((entry) => entry.id === id);
  const advance = (id: string, event: OutgoingMessageEvent) =>
    advanceOutgoingMessage({ accountId, sessionId, id }, event);
  let bringDraftBack: ReturnType<ComposerDraft['lend']> = () => {};
  /**
   * If the composer has this text when an edit ends, the text is dropped: it was not changed, is saved, or was
   * given up.
   */
  let editedText = '';
  let end = () => {};

  function showCards(): void {
    // A chat that is covered by another screen keeps the cards that it showed last.
    if (!chat.isShown()) return;
    const held = getChatOutboundMessages(accountId, sessionId);
    const withdrawnIds = new Set(held.flatMap(({ id, withdrawn }) => (withdrawn ? id : [])));
    const waitingHere = held
      .filter(({ deliveryState }) => deliveryState === 'local_pending')
      .map((message) => ({ ...message, ...filesUnderWay.get(message.id) }));
    const { directIds } = sender.getState();
    const sources = { sessionId, waitingHere, queue: snapshot(), directIds, withdrawnIds };
    const cards = queuedMessageCards(sources);
    const ids = waitingHere.map(({ id }) => id);
    const { controllablePending, localPendingIds } = store.getState();
    if (deepEqual([cards, ids], [controllablePending, [...localPendingIds]])) return;
    // The failure of an action is hidden with the last card. Otherwise the next card would appear
    // together with the old failure.
    const queueActionFailed = store.getState().queueActionFailed && controllablePending.length > 0;
    store.setState({
      controllablePending: cards,
      localPendingIds: new Set(ids),
      queueActionFailed,
    });
  }

  /**
   * Sends a queue request. Returns a function that shows the queue from the machine's answer. If the answer is lost,
   * `isMade` looks at the queue for the change.
   */
  async function ask(
    method: 'get' | 'promote' | 'edit',
    params: object = {},
    isMade: (queue: ChatQueueSnapshot) => boolean = () => true,
  ) {
    const identity = chat.identity();
    if (!identity) throw new Error('Not connected');
    const common = { ...identity, sessionId };
    const read = (answer: RelayResponseFrame) => {
      const queue = queueOfAnswer(answer, identity);
      if (!queue) throw new Error(`Queued message ${method} was not acknowledged`);
      return queue;
    };
    const get = async () =>
      read(await chat.send({ type: 'req', method: 'chat.queue.get', params: common }));
    async function find() {
      const held = await get();
      return isMade(held) ? held : undefined;
    }
    const request = {
      type: 'req',
      method: `chat.queue.${method}`,
      params: { ...common, ...params },
    } as const;
    const queue =
      method === 'get'
        ? await get()
        : await chat.change(async (send) => read(await send(request)), { find });
    return () => mutateActiveChatSession(sessionId, (conversation) => conversation.setQueue(queue));
  }

  const refreshKeys = () => {
    const { isDraft, isReachable, daemonInstallationId, connectedAt } = chat.getState();
    const canAsk = chat.isShown() && !isDraft && isReachable && daemonInstallationId;
    return [canAsk, connectedAt] as const;
  };

  function keepAsking([canAsk]: ReturnType<typeof refreshKeys>) {
    if (!canAsk) return;
    const requests = currentOnly();
    const refresh = () => {
      const isCurrent = requests.begin();
      ask('get').then(
        (showQueue) => isCurrent() && showQueue(),
        () => console.debug('[ChatSend] queue snapshot refresh failed'),
      );
    };
    refresh();
    const timer = setInterval(refresh, REFRESH_MS);
    return endAll(requests.cancel, () => clearInterval(timer));
  }

  async function drop(entry: QueuedMessageCard | ChatQueueEntry): Promise<void> {
    const status = await dropFromQueue(chat, entry);
    if (status?.state === 'queued') throw new Error('The machine has kept the message');
    const isGone = !status || status.state === 'not_found';
    if (isGone) advance(entry.clientMessageId || entry.id, { type: 'withdrawn' });
    // The machine did not drop the message, for example because the agent has just begun with it. So the
    // queue is requested and shown as it is now.
    if (status) (await ask('get'))();
  }

  async function act(kind: 'delete' | 'promote', id: string, run: () => unknown): Promise<void> {
    const queueAction = { id, kind };
    store.setState({ queueAction, queueActionFailed: false });
    try {
      await run();
    } catch (error) {
      console.warn(`[ChatSend] ${kind} queued failed`, error);
      store.setState({ queueActionFailed: true });
    }
    if (store.getState().queueAction === queueAction) store.setState({ queueAction: null });
  }

  /**
   * Shows the person's draft again. If the composer's text is not `editedText`, the text is kept in front of
   * the draft.
   */
  function endEdit(): void {
    if (!store.getState().editingQueueMessageId) return;
    store.setState({ editingQueueMessageId: null });
    bringDraftBack(draft.contents().text !== editedText);
  }

  async function submitEdit(): Promise<boolean> {
    const entry = findEntry(store.getState().editingQueueMessageId);
    const entered = draft.contents();
    const attachments = toPersistedDraftAttachments(entered.attachments);
    const text = composeAttachmentMessageContent(entered.text, attachments);
    if (!entry || !text) return false;
    try {
      const showQueue = await ask(
        'edit',
        { queueMessageId: entry.id, text, attachments },
        ({ pending }) =>
          pending.some((held) => held.id === entry.id && queuedContent(held).content === text),
      );
      advance(entry.clientMessageId || entry.id, { type: 'edited', content: text, attachments });
      editedText = entered.text;
      showQueue();
      endEdit();
      return true;
    } catch (error) {
      console.warn('[ChatSend] edit queued failed', error);
      return false;
    }
  }

  return {
    ...readable(store),

    async handleDeleteQueued(id: string): Promise<void> {
      const { localPendingIds, queueAction, controllablePending } = store.getState();
      if (localPendingIds.has(id)) return sender.withdraw(id);
      const entry = controllablePending.find((card) => card.id === id) ?? findEntry(id);
      if (!entry || !chat.identity() || queueAction?.id === id) return;
      await act('delete', id, () => drop(entry));
    },

    async handlePromoteQueued(id: string): Promise<void> {
      if (!chat.identity() || store.getState().queueAction) return;
      const isMade = ({ pending }: ChatQueueSnapshot) =>
        pending.findIndex((entry) => entry.id === id) <= 0;
      await act('promote', id, async () =>
        (await ask('promote', { queueMessageId: id }, isMade))(),
      );
    },

    handleBeginEditQueued(id: string): void {
      const entry = findEntry(id);
      if (!entry || store.getState().editingQueueMessageId) return;
      bringDraftBack = draft.lend(contentsOfMessage(queuedContent(entry)));
      editedText = draft.contents().text;
      store.setState({ editingQueueMessageId: id });
      setTimeout(focusInput);
    },
    handleCancelEditQueued(): void {
      editedText = draft.contents().text;
      endEdit();
    },
    /** Returns whether the machine has accepted the new text. If not, the edit stays open. */
    handleSubmitEditQueued: async () => (await sender.asSend(submitEdit)) ?? false,

    start(): void {
      end = endAll(
        endEdit,
        subscribeChatOutboundMessages(showCards),
        sender.subscribe(showCards),
        whenever(
          [useChatStore],
          () => [snapshot(), chat.isShown()],
          ([queue]) => {
            showCards();
            if (queue && !findEntry(store.getState().editingQueueMessageId)) endEdit();
          },
        ),
        whenever([chat, useChatStore], refreshKeys, keepAsking),
      );
    },
    stop: () => end(),
  };
}
