import { createStore } from 'zustand/vanilla';
import type { ChatSession } from '@/chat/session/chatSession';
import { isUnfinished } from '@/chat/uploads/uploadTask';
import { composeAttachmentMessageContent } from '@/model/message/attachment';
import { readable } from '@/model/screen/screenModel';
import { whenever } from '@/model/screen/whenever';
import { useChatStore } from '@/model/stores/chatStore';
import { toMs } from '@/model/text/time';
import {
  flushChatOutboundStorage,
  getChatOutboundMessages,
  subscribeChatOutboundMessages,
} from '@/storage/documents/chatOutbound';
import { draftOriginOf } from '@/sync/account/localSessionDraft';
import type { applySessionActivity } from '@/sync/applySessionActivity';
import { advanceOutgoingMessage } from '@/sync/outbound/advanceOutgoingMessage';
import { attemptsUnderWay } from '@/sync/outbound/attemptsUnderWay';
import {
  buildSessionPreview,
  PENDING_RUN_ACK_GRACE_MS,
  shouldKeepPendingRunAfterAck,
} from '@/sync/outbound/chatSendRules';
import { mutateActiveChatSession } from '@/sync/outbound/mutateActiveChatSession';
import type { OutgoingMessageEvent } from '@/sync/outbound/outgoingMessage';
import { areAllUploaded } from './chatSendParams';
import { type ComposerContents, contentsOfMessage } from './composerContents';
import type { ComposerDraft } from './composerDraft';
import { type Attempt, deliverMessage } from './deliverMessage';

type Message = Attempt['message'];

export interface ChatSenderPorts {
  askConsent(): Promise<boolean>;
  ensureLocalSession(sessionId: string): Promise<void>;
  newMessageId(): string;
  applySessionActivity: typeof applySessionActivity;
}

export interface ChatSenderHooks {
  isDictating(): boolean;
  /** The composer has been emptied. */
  onDraftTaken(): void;
  /** A message that `waits` becomes a card, any other a row. */
  onSubmitted(waits: boolean): void;
  onAcknowledged(): void;
  onResent(): unknown;
}

export interface SendOptions {
  /** Sent in place of the composer's text, with the composer's attachments. */
  textOverride?: string;
  bypassVoicePhaseGuard?: boolean;
  /** These go by themselves, and the composer keeps what stands in it. */
  besideDraft?: ComposerContents;
  /** Called when the message is on its way, or waits for its machine. */
  onTaken?(): void;
}

/** What has waited longer is no longer sent unasked: its words return to the composer. */
const LONGEST_WAIT_MS = 7 * 24 * 60 * 60 * 1000;
/** Between two attempts at a message that waits on the phone. */
const RETRY_PAUSE_MS = 3000;

export type ChatSender = ReturnType<typeof createChatSender>;

/** Turns the composer's contents into a message and sees it to its machine, one at a time. */
export function createChatSender(
  chat: ChatSession,
  draft: ComposerDraft,
  ports: ChatSenderPorts,
  hooks: ChatSenderHooks,
) {
  const { accountId, sessionId } = chat;
  const store = createStore(() => ({
    /** A send, a resend or an edit has the turn, if only to ask for the consent. */
    isBusy: false,
    /** A request is on its way. */
    isSending: false,
    /** On its way to an agent that is working: shown as a card before the machine lists it. */
    optimistic: null as Message | null,
    /** Sent to an idle agent. They pass through its queue, but are no cards. */
    directIds: new Set<string>() as ReadonlySet<string>,
  }));
  const outbound = () => getChatOutboundMessages(accountId, sessionId);
  const oldestWaiting = () => outbound().find((held) => held.deliveryState === 'local_pending');
  const clearPendingRun = () => mutateActiveChatSession(sessionId, (c) => c.clearPendingRun());
  let graceTimer: ReturnType<typeof setTimeout> | undefined;
  let stopRetrying: (() => void) | undefined;

  function advance({ id }: Message, event: OutgoingMessageEvent, typed?: ComposerContents): void {
    advanceOutgoingMessage({ accountId, sessionId, id }, event, (message) =>
      draft.restoreFailedSend(id, typed ?? contentsOfMessage(message)),
    );
  }

  function setDirect({ id }: Message, isDirect: boolean): void {
    const directIds = new Set(store.getState().directIds);
    if (isDirect) directIds.add(id);
    else directIds.delete(id);
    store.setState({ directIds });
  }

  /** Gives undefined when something else has the turn. */
  async function inTurn<Result>(work: () => Promise<Result>): Promise<Result | undefined> {
    if (store.getState().isBusy) return undefined;
    store.setState({ isBusy: true });
    try {
      return await work();
    } finally {
      store.setState({ isBusy: false, isSending: false, optimistic: null });
    }
  }

  async function run(attempt: Omit<Attempt, 'ensureSession'>, typed?: ComposerContents) {
    const { message } = attempt;
    store.setState({ isSending: true });
    clearTimeout(graceTimer);
    mutateActiveChatSession(sessionId, (conversation) => conversation.startPendingRun());
    attemptsUnderWay.add(message.id);
    const ensureSession = ports.ensureLocalSession;
    const outcome = await deliverMessage(chat, { ...attempt, ensureSession });
    attemptsUnderWay.delete(message.id);
    advance(message, outcome, typed);

    const state = outcome.type === 'acknowledged' && outcome.ack.deliveryState;
    if (state !== 'queued') setDirect(message, false);
    if (!state || !shouldKeepPendingRunAfterAck(state)) clearPendingRun();
    else if (stopRetrying) graceTimer = setTimeout(clearPendingRun, PENDING_RUN_ACK_GRACE_MS);
    if (!state) return;
    console.log(`[ChatSend] durable ACK ${state}, sessionId=${sessionId.slice(0, 8)}`);
    if (!chat.isSignedIn()) return;
    const at = new Date(message.ts).toISOString();
    ports.applySessionActivity(sessionId, at, buildSessionPreview(message), { userMessage: true });
    hooks.onAcknowledged();
  }

  /** What would be sent now; nothing where something stands in the way. */
  function compose({ textOverride, bypassVoicePhaseGuard, besideDraft }: SendOptions) {
    const { text, attachments: tasks } = besideDraft ?? draft.contents();
    const typed = { text: textOverride ?? text, attachments: tasks };
    const attachments = tasks.map(({ id, progress, transferId, aborted, ...file }) => file);
    const content = composeAttachmentMessageContent(typed.text, attachments);
    if (!content || !chat.isShown()) return undefined;
    if (hooks.isDictating() && !bypassVoicePhaseGuard) return undefined;
    if (tasks.some(isUnfinished) || !areAllUploaded(attachments)) return undefined;
    return { typed, content, attachments };
  }

  async function send(options: SendOptions): Promise<void> {
    if (!compose(options) || !(await ports.askConsent())) return;
    const id = ports.newMessageId();
    if (!options.besideDraft) await draft.leaveAs(id);
    // Once more: the person may have gone on typing, or have left.
    const composed = compose(options);
    if (!composed) return;
    const { typed, ...written } = composed;
    const message = { id, ts: Date.now(), ...written };

    const { session, isReachable } = chat.getState();
    // It does not overtake those that wait here. Right after a start the machine may not be known yet.
    const reachable = isReachable && !!chat.identity() && !oldestWaiting();
    const { currentRunId, isTyping, queue } = useChatStore.getState();
    const isAgentBusy = !!currentRunId || isTyping || !!queue?.busy;
    if (!isAgentBusy) setDirect(message, true);
    else if (reachable) store.setState({ optimistic: message });
    const origin = session && draftOriginOf(session);
    advance(message, { type: 'submitted', message: { ...message, origin }, reachable });
    const onStored = options.besideDraft ? async () => {} : draft.take(typed.text);
    if (!options.besideDraft) hooks.onDraftTaken();
    options.onTaken?.();
    hooks.onSubmitted(isAgentBusy && reachable);

    if (reachable) return run({ message, asksFirst: false, isFirst: true, onStored }, typed);
    setDirect(message, false);
    await flushChatOutboundStorage().then(onStored, () =>
      advance(message, { type: 'refused' }, typed),
    );
  }

  function findResendable(id: string | undefined): Message | undefined {
    const waiting = outbound().find(
      (held) => held.deliveryState === 'local_pending' && (!id || held.id === id),
    );
    const { messages, isTyping } = useChatStore.getState();
    // A message that was pressed joins the queue of a working agent, like any other.
    if (waiting || !chat.isShown() || (isTyping && !id)) return waiting;
    return messages.findLast(
      (shown) =>
        shown.role === 'user' &&
        (shown.status === 'error' || shown.status === 'uncertain') &&
        (!id || shown.id === id),
    );
  }

  async function resend(id: string | undefined): Promise<void> {
    const message = chat.getState().isReachable && chat.identity() && findResendable(id);
    if (!message || attemptsUnderWay.has(message.id)) return;
    const held = outbound().find((record) => record.id === message.id);
    const waits = held?.deliveryState === 'local_pending';
    if (waits && Date.now() - held.ts > LONGEST_WAIT_MS) return advance(held, { type: 'refused' });
    const isFirst = waits && toMs(held.lastAttemptAt) === held.ts;
    advance(message, { type: 'resent', message });
    const onStored = draft.written;
    if (areAllUploaded(message.attachments))
      await run({ message, asksFirst: true, isFirst, onStored });
    else advance(message, { type: 'refused' }, contentsOfMessage(message));
    hooks.onResent();
  }

  /** Without an id: the oldest message that waits here, else the newest that failed or is in doubt. */
  const handleResend = (id?: string) => inTurn(() => resend(id));

  function retryKeys() {
    const { isReachable, daemonInstallationId } = chat.getState();
    const canSend = isReachable && !!daemonInstallationId && !store.getState().isBusy;
    const waiting = canSend ? oldestWaiting() : undefined;
    return [waiting?.id, waiting?.lastAttemptAt] as const;
  }

  function planRetry([id, lastAttemptAt]: ReturnType<typeof retryKeys>) {
    if (!id) return;
    // The clock may have been put back since.
    const paused = Math.max(0, Date.now() - toMs(lastAttemptAt));
    const pause = attemptsUnderWay.has(id) ? RETRY_PAUSE_MS : Math.max(0, RETRY_PAUSE_MS - paused);
    const timer = setTimeout(() => handleResend(id), pause);
    return () => clearTimeout(timer);
  }

  return {
    ...readable(store),
    handleSend: (options: SendOptions = {}) => inTurn(() => send(options)),
    handleResend,

    /** Another request that must not overlap a send, and shows as one. */
    asSend: <Result>(request: () => Promise<Result>) =>
      inTurn(() => {
        store.setState({ isSending: true });
        return request();
      }),

    start(): void {
      const sources = [chat, store, { subscribe: subscribeChatOutboundMessages }];
      stopRetrying = whenever(sources, retryKeys, planRetry);
    },
    /** An attempt that is under way runs to its end. */
    stop(): void {
      stopRetrying?.();
      stopRetrying = undefined;
      clearTimeout(graceTimer);
    },
  };
}
