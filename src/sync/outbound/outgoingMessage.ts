import type { ChatMessage } from '@/model/message/chatMessage';
import type {
  OutboundChatMessage,
  OutboundDeliveryState,
  OutboundStatus,
} from '@/storage/documents/chatOutbound';
import type { DurableMessageStatus, DurableSendAck } from './durableSend';

/**
 * A message of the user, from the press on "send" until the conversation's replica holds it.
 * Null: the message is not in the outbound cache, before or after that time.
 *
 *                 submitted, and others go first
 *    null ───────────────────────────────────────────▶ local_pending ─┐ resent, unanswered:
 *     │ submitted                                        │   ▲────────┘ keeps waiting
 *     ▼          unanswered, "not found"                 │
 *   sending ─────────────────────────▶ unconfirmed       │
 *     │   ▲───────────────────────────────┤ resent       │
 *     │ acknowledged, found               │              │
 *     ▼◀──────────────────────────────────┴──────────────┘
 *   queued ──▶ committed ──▶ executing ──▶ completed
 *      as the machine reports, from any    failed, cancelled ── resent ──▶ sending
 *      state, unless its report is older
 *
 *   sending, unconfirmed ── unreached ──▶ local_pending
 *   sending, local_pending, unconfirmed ── refused ──▶ null, and the text returns to the composer
 *   any ── withdrawn ──▶ null                  any ── replicated ──▶ null
 *
 * If the user takes a message back while the machine may have it, the message is only marked as `withdrawn`.
 * It is removed when the machine has dropped it or never had it. If the agent is already working on it, the
 * mark is removed instead.
 *
 * Four parts of the app send events: sending, queue control, the reconciler and the history. An event may come
 * late, so the more reliable source wins: first the replica, then the machine's answer, then this phone's own
 * guess. A late event never brings a message back or makes its state less certain.
 */
export type OutgoingMessage = Omit<OutboundChatMessage, 'attachments'> &
  Pick<ChatMessage, 'attachments'>;

type Written = Pick<ChatMessage, 'id' | 'ts' | 'content' | 'attachments'> &
  Pick<OutboundChatMessage, 'origin' | 'place'>;

export type OutgoingMessageEvent =
  // Sending
  | { type: 'submitted'; message: Written; reachable: boolean; awaitsFiles?: boolean }
  /** All files of the message are on the machine. */
  | { type: 'completed'; content: string; attachments: ChatMessage['attachments'] }
  /** `message` is the conversation's copy, since a failed message may have left the cache long ago. */
  | { type: 'resent'; message: Written }
  /** The message is being sent now. From here on the machine may have it. */
  | { type: 'leaving' }
  | { type: 'acknowledged'; ack: DurableSendAck; queueMessageId?: string }
  /** The attempt failed in a way that leaves open whether the machine has the message. */
  | { type: 'unanswered' }
  /** The relay turned the message away, because the machine is offline. */
  | { type: 'unreached' }
  /** The machine refused the message, or it never left the phone. */
  | { type: 'refused' }
  /** The session was opened. `isUnderWay`: an earlier attempt to send the message still runs. */
  | { type: 'reopened'; isUnderWay?: boolean }
  // Queue control
  | { type: 'edited'; content: string; attachments?: ChatMessage['attachments'] }
  | { type: 'takenBack' }
  /** The machine does not have the message, or has removed it. */
  | { type: 'withdrawn' }
  // Reconciler; `asked` is the message as it stood when the question left.
  | { type: 'statusAnswered'; asked: OutgoingMessage; status: DurableMessageStatus }
  // Reconciler and history: the replica holds messages of these ids.
  | { type: 'replicated'; ids: ReadonlySet<string> };

export type OutgoingMessageEffect =
  /** Add or replace the conversation's copy. */
  | { type: 'show'; message: ChatMessage }
  | { type: 'hide' }
  | { type: 'restoreComposer'; message: OutgoingMessage };

export interface OutgoingMessageStep {
  /** The same object as before when nothing has changed. */
  message: OutgoingMessage | null;
  effects: OutgoingMessageEffect[];
}

const STATUS: Record<OutboundDeliveryState, OutboundStatus> = {
  sending: 'sending',
  local_pending: 'sending',
  unconfirmed: 'uncertain',
  queued: 'sending',
  committed: 'sent',
  executing: 'sent',
  completed: 'sent',
  failed: 'error',
  cancelled: 'error',
};

const ERROR_TEXT: Partial<Record<OutboundDeliveryState, string>> = {
  failed: 'Message failed',
  cancelled: 'Message cancelled',
};

/** The machine has not said yet that it has the message. */
export const isUnacknowledged = ({ deliveryState: state }: OutgoingMessage): boolean =>
  state === 'sending' || state === 'local_pending' || state === 'unconfirmed';

/** The machine may still have to get the message, or to hear that it was taken back. */
export const isOwed = (message: OutgoingMessage): boolean =>
  isUnacknowledged(message) || !!message.withdrawn;

/** The message and the unsent ones after it. If the message can't be sent, they must not overtake it. */
export function unsentFrom<Message extends OutgoingMessage>(
  held: Message[],
  id: string,
): Message[] {
  const from = held.findIndex((message) => message.id === id);
  return held.filter(
    (message, at) =>
      at === from ||
      (from >= 0 && at > from && isUnacknowledged(message) && !message.mayHaveArrived),
  );
}

/** Every id under which the replica may hold the message. */
export const idsOfOutgoingMessage = (message: OutgoingMessage): string[] => [
  ...new Set([message.id, message.clientMessageId, message.messageId || message.id]),
];

const GONE: OutgoingMessageStep = { message: null, effects: [{ type: 'hide' }] };

/** `now` is in epoch milliseconds. */
export function stepOutgoingMessage(
  held: OutgoingMessage | null,
  event: OutgoingMessageEvent,
  now: number,
): OutgoingMessageStep {
  const unchanged = { message: held, effects: [] };
  const lastAttemptAt = new Date(now).toISOString();

  if (event.type === 'submitted') {
    if (held) return unchanged;
    const message = fresh(event.message);
    if (event.reachable) return enter('sending', message);
    return enter('local_pending', event.awaitsFiles ? { ...message, awaitsFiles: true } : message);
  }
  if (event.type === 'resent') {
    const state = held?.deliveryState ?? 'failed';
    if (state === 'queued' || STATUS[state] === 'sent') return unchanged;
    // A message that is not in the cache was answered before, so the machine may have it.
    const message = held ?? { ...fresh(event.message), mayHaveArrived: true as const };
    const next = state === 'local_pending' ? state : 'sending';
    return enter(next, { ...message, lastAttemptAt });
  }
  if (!held) return unchanged;

  const state = held.deliveryState;

  switch (event.type) {
    case 'leaving':
      if (held.mayHaveArrived) return unchanged;
      return { message: { ...held, mayHaveArrived: true }, effects: [] };

    case 'completed': {
      const { awaitsFiles: _, ...complete } = held;
      return enter(state, { ...complete, content: event.content, attachments: event.attachments });
    }

    case 'acknowledged':
      return acknowledge(held, event.ack, event.queueMessageId);

    case 'unanswered':
      if (!isOwed(held)) return unchanged;
      return enter(state === 'sending' ? 'unconfirmed' : state, { ...held, lastAttemptAt });

    case 'unreached': {
      if (!isUnacknowledged(held)) return unchanged;
      if (held.withdrawn) return GONE;
      const { mayHaveArrived: _, ...waiting } = held;
      return enter('local_pending', { ...waiting, lastAttemptAt });
    }

    case 'refused':
      if (!isUnacknowledged(held)) return unchanged;
      return held.withdrawn ? GONE : giveBack(held);

    case 'reopened': {
      if (state === 'failed' && !held.messageId) return giveBack(held);
      // Nothing waits for the machine's answer any more, so the reconciler will ask about the message.
      const status = state === 'sending' && !event.isUnderWay ? 'uncertain' : held.status;
      return { message: held, effects: [show({ ...held, status })] };
    }

    case 'edited': {
      const edited = { ...held, content: event.content, attachments: event.attachments };
      // The machine has taken the change, so the message is at least in its queue.
      return enter(isUnacknowledged(held) ? 'queued' : state, edited);
    }

    case 'takenBack':
      return held.mayHaveArrived ? { message: { ...held, withdrawn: true }, effects: [] } : GONE;

    case 'withdrawn':
      return GONE;

    case 'statusAnswered': {
      const { asked, status } = event;
      const isOvertaken =
        held.bodyRevision !== asked.bodyRevision ||
        held.lastAttemptAt !== asked.lastAttemptAt ||
        state !== asked.deliveryState;
      if (isOvertaken) return unchanged;
      if (status.state !== 'not_found') return acknowledge(held, status);
      if (held.withdrawn) return GONE;
      return held.messageId || state === 'local_pending' ? unchanged : enter('unconfirmed', held);
    }

    case 'replicated':
      if (held.withdrawn || !idsOfOutgoingMessage(held).some((id) => event.ids.has(id)))
        return unchanged;
      // If the replica's copy has the machine's id, both copies would be shown. So ours is hidden.
      return { message: null, effects: event.ids.has(held.id) ? [] : [{ type: 'hide' }] };
  }
}

function fresh({ id, ts, content, attachments, origin, place }: Written): OutgoingMessage {
  return {
    id,
    role: 'user',
    ts,
    content,
    attachments,
    status: 'sending',
    clientMessageId: id,
    messageId: null,
    deliveryState: 'sending',
    bodyRevision: null,
    lastAttemptAt: new Date(ts).toISOString(),
    ...(origin && { origin }),
    ...(place && { place }),
  };
}

function acknowledge(
  held: OutgoingMessage,
  { clientMessageId, messageId, deliveryState, bodyRevision }: DurableSendAck,
  queueMessageId = held.queueMessageId,
): OutgoingMessageStep {
  if ((held.bodyRevision ?? 0) > bodyRevision) return { message: held, effects: [] };
  const acknowledged = { ...held, clientMessageId, messageId, bodyRevision, queueMessageId };
  if (!held.withdrawn || deliveryState === 'queued') return enter(deliveryState, acknowledged);
  if (deliveryState === 'cancelled') return GONE;
  const { withdrawn: _, ...running } = acknowledged;
  return enter(deliveryState, running);
}

function enter(deliveryState: OutboundDeliveryState, from: OutgoingMessage): OutgoingMessageStep {
  const message = { ...from, deliveryState, status: STATUS[deliveryState] };
  return { message, effects: [show(message)] };
}

function giveBack(message: OutgoingMessage): OutgoingMessageStep {
  return { message: null, effects: [{ type: 'hide' }, { type: 'restoreComposer', message }] };
}

function show(message: OutgoingMessage): OutgoingMessageEffect {
  const { id, role, ts, content, attachments, status, deliveryState, queueMessageId } = message;
  const errorText = ERROR_TEXT[deliveryState];
  return {
    type: 'show',
    message: {
      id,
      role,
      ts,
      content,
      attachments,
      status,
      deliveryState,
      queueMessageId,
      ...(errorText && { error: { type: 'agent_error', message: errorText } }),
    },
  };
}
