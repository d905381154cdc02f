import type { ChatMessage } from '@/model/message/chatMessage';
import type {
  OutboundChatMessage,
  OutboundDeliveryState,
  OutboundStatus,
} from '@/storage/documents/chatOutbound';
import type { DurableMessageStatus, DurableSendAck } from './durableSend';

/**
 * A message of the person, from the press on "send" until the conversation's replica holds it.
 * Null stands for one that is not in the outbound cache: not yet, or no longer.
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
 *      the machine's word, entered         failed, cancelled ── resent ──▶ sending
 *      anywhere, never to a lower revision
 *
 *   sending, unconfirmed ── unreached ──▶ local_pending
 *   sending, local_pending, unconfirmed ── refused ──▶ null, and the text returns to the composer
 *   any ── withdrawn ──▶ null                  any ── replicated ──▶ null
 *
 * One that is taken back while the machine may have it is only marked as `withdrawn`. It goes when
 * the machine has dropped it or never had it; where its agent is at work on it, the mark goes.
 *
 * Four writers move it: sending, queue control, the reconciler and the history. Their news overtakes
 * each other, so the truths have a rank: the replica before the machine's word before the phone's
 * own guess. Nothing that comes late brings a message back or makes it less certain than it was.
 */
export type OutgoingMessage = Omit<OutboundChatMessage, 'attachments'> &
  Pick<ChatMessage, 'attachments'>;

type Written = Pick<ChatMessage, 'id' | 'ts' | 'content' | 'attachments'> &
  Pick<OutboundChatMessage, 'origin' | 'place'>;

export type OutgoingMessageEvent =
  // Sending
  | { type: 'submitted'; message: Written; reachable: boolean; awaitsFiles?: boolean }
  /** The last of its files is on the machine. */
  | { type: 'completed'; content: string; attachments: ChatMessage['attachments'] }
  /** `message` is the conversation's copy: one that failed may have left the cache long ago. */
  | { type: 'resent'; message: Written }
  /** From now on the machine may have it. */
  | { type: 'leaving' }
  | { type: 'acknowledged'; ack: DurableSendAck; queueMessageId?: string }
  /** The attempt failed in a way that leaves open whether the machine has the message. */
  | { type: 'unanswered' }
  /** The relay turned the message away, because the machine is offline. */
  | { type: 'unreached' }
  /** The machine refused the message, or it never left the phone. */
  | { type: 'refused' }
  /** Its session was opened; `isUnderWay` where an attempt from before still runs. */
  | { type: 'reopened'; isUnderWay?: boolean }
  // Queue control
  | { type: 'edited'; content: string; attachments?: ChatMessage['attachments'] }
  | { type: 'takenBack' }
  /** The machine doesn't have it, or no longer. */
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
  /** The very message that was given, when nothing changed. */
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

/** The machine may still have to be told of it, to take it or to drop it. */
export const isOwed = (message: OutgoingMessage): boolean =>
  isUnacknowledged(message) || !!message.withdrawn;

/** The message and those behind it that have not left yet: where it can't go, they don't either. */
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
    // One that is not held has been answered before.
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
      // Whoever was waiting for its answer is gone; the reconciler finds out what became of it.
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
      // Under an id of the machine's the replica's copy would stand beside ours, not replace it.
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
