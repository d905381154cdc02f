import type { ChatSession } from '@/chat/session/chatSession';
import { isAnswered } from '@/chat/transcript/failedRuns';
import { type ChatUploadTask, isStuck, isUnfinished } from '@/chat/uploads/uploadTask';
import { composeAttachmentMessageContent } from '@/model/message/attachment';
import type { ChatMessage } from '@/model/message/chatMessage';
import { useChatStore } from '@/model/stores/chatStore';
import { attemptsUnderWay } from '@/sync/outbound/attemptsUnderWay';
import { isOwed } from '@/sync/outbound/outgoingMessage';
import { type ChatOutboxHooks, type ChatOutboxPorts, createChatOutbox } from './chatOutbox';
import { areAllUploaded } from './chatSendParams';
import type { ComposerContents } from './composerContents';
import type { ComposerDraft } from './composerDraft';

type Message = Pick<ChatMessage, 'id' | 'ts' | 'content' | 'attachments'>;

export interface ChatSenderPorts extends ChatOutboxPorts {
  newMessageId(): string;
}

interface ChatSenderHooks extends ChatOutboxHooks {
  isDictating(): boolean;
  /** The composer has been emptied. */
  onDraftTaken(): void;
  /** A message that `waits` becomes a card, any other a row. */
  onSubmitted(waits: boolean): void;
  onResent(): unknown;
}

export interface SendOptions {
  bypassVoicePhaseGuard?: boolean;
  /** Sent in place of what stands in the composer, which stays there. */
  besideDraft?: ComposerContents;
  /** Called when the message is on its way, waits for its turn, or stands in the composer instead. */
  onTaken?(): void;
}

export type ChatSender = ReturnType<typeof createChatSender>;

/**
 * Turns the composer's contents into a message. Whoever presses "send" never waits: the message joins
 * those that are on their way.
 */
export function createChatSender(
  chat: ChatSession,
  draft: ComposerDraft,
  ports: ChatSenderPorts,
  hooks: ChatSenderHooks,
) {
  const outbox = createChatOutbox(chat, draft, ports, hooks);
  const { outbound, find, advance, typedAs, canReach, inTurn } = outbox;

  /** Makes a message of the composer's contents, as they stand at this moment. */
  function enter({ bypassVoicePhaseGuard, besideDraft, onTaken }: SendOptions) {
    if (!besideDraft && draft.endsLine()) return undefined;
    const typed = besideDraft ?? draft.contents();
    const finished = typed.attachments.filter((task) => !isUnfinished(task));
    const attachments = finished.map(toAttachment);
    const awaitsFiles = finished.length < typed.attachments.length;
    const content = composeAttachmentMessageContent(typed.text, attachments);
    if (!content && !awaitsFiles) return undefined;
    if (hooks.isDictating() && !bypassVoicePhaseGuard) return undefined;
    if (typed.attachments.some(isStuck) || !areAllUploaded(attachments)) {
      if (!besideDraft) return undefined;
      void draft.restore([{ id: ports.newMessageId(), typed }]);
      hooks.onRefused();
      onTaken?.();
      return undefined;
    }

    const id = besideDraft ? ports.newMessageId() : draft.becomes();
    const ts = Math.max(Date.now(), (outbound().at(-1)?.ts ?? 0) + 1);
    const { currentRunId, isTyping, queue } = useChatStore.getState();
    const isAgentBusy = !!currentRunId || isTyping || !!queue?.busy;
    // A row at once; whatever has to wait for its turn is a card. Of a chat that was left during a
    // dictation nobody knows whether its agent is busy.
    const isDirect =
      chat.isShown() && !isAgentBusy && !awaitsFiles && canReach() && !outbound().some(isOwed);
    const message = { id, ts, content, attachments };
    if (isDirect) outbox.setDirect(message, true);
    typedAs.set(id, typed);
    const written = { ...message, origin: draft.origin(), place: draft.place() };
    const submitted = { message: written, reachable: isDirect, awaitsFiles };
    if (awaitsFiles) void complete(id, typed);
    advance(message, { type: 'submitted', ...submitted });
    if (!besideDraft) {
      draft.take(id);
      hooks.onDraftTaken();
    }
    onTaken?.();
    hooks.onSubmitted(isAgentBusy && canReach());
    return message;
  }

  /** Files of the message are still going up. Without one of them it is not what was entered. */
  async function complete(id: string, { text, attachments: files }: ComposerContents) {
    const uploaded = await draft.bringFiles(id, files);
    if (!find(id)) return;
    typedAs.set(id, { text, attachments: uploaded });
    if (uploaded.length < files.length || uploaded.some(isUnfinished))
      return inTurn(() => outbox.giveBackFrom({ id }));
    const attachments = uploaded.map(toAttachment);
    const content = composeAttachmentMessageContent(text, attachments);
    advance({ id }, { type: 'completed', content, attachments });
  }

  function findResendable(id: string | undefined): Message | undefined {
    const waiting = outbound().find((held) => isOwed(held) && (!id || held.id === id));
    const { messages, isTyping } = useChatStore.getState();
    // A message that was pressed joins the queue of a working agent, like any other.
    if (waiting || !chat.isShown() || (isTyping && !id)) return waiting;
    return messages.findLast(
      (shown, index) =>
        shown.role === 'user' &&
        (shown.status === 'uncertain' ||
          (shown.status === 'error' && !isAnswered(messages, index))) &&
        (!id || shown.id === id),
    );
  }

  async function resend(id: string | undefined): Promise<void> {
    const message = canReach() && findResendable(id);
    if (!message || attemptsUnderWay.has(message.id) || find(message.id)?.awaitsFiles) return;
    advance(message, { type: 'resent', message });
    const held = find(message.id);
    if (held && areAllUploaded(message.attachments)) await outbox.attempt(held);
    else if (held) await outbox.giveBack([{ ...held, attachments: message.attachments }]);
    hooks.onResent();
  }

  return {
    ...outbox,

    /** Settles when the message has had its turn, or waits here for its machine. */
    async handleSend(options: SendOptions = {}): Promise<void> {
      // It cannot return to the composer after a refusal, so the consent is asked for first.
      if (options.besideDraft && !(await outbox.askConsent())) return;
      const message = enter(options);
      if (!message) return;
      if (canReach()) return outbox.sendWaiting();
      const isKept = (await outbox.askConsent()) && (await draft.settled().then(yes, no));
      if (!isKept) await inTurn(() => outbox.giveBackFrom(message));
    },

    /** Without an id: the oldest that waits here, else the newest that failed or is in doubt. */
    handleResend: (id?: string) => inTurn(() => resend(id)),
  };
}

const toAttachment = ({ id, progress, transferId, aborted, ...file }: ChatUploadTask) => file;
const yes = () => true;
const no = () => false;
