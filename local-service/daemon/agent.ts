import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { Attachment } from '@/model/message/attachment';
import type { ApprovalOption } from '@/model/message/messagePayload';
import type { RunPhase, SessionActivity } from '@/model/session/session';
import { MachineError } from '../errors';
import type { BodyChange, Conversation, DeliveryState } from './conversation';

/** One step of the agent's answer to a message. */
export type AgentStep =
  | { do: 'think'; beats?: number }
  | { do: 'say'; text: string }
  | {
      do: 'tool';
      name: string;
      command?: string;
      args?: unknown;
      result: string;
      /** A file that the tool writes into the working directory. */
      writes?: { path: string; content: string };
    }
  | {
      do: 'ask';
      title: string;
      content: string;
      choices?: [allow: string, refuse: string];
      allowed?: AgentStep[];
      refused?: AgentStep[];
    }
  /**
   * The answer fails, and the agent writes this text as an error. With an empty text, the agent writes
   * nothing.
   */
  | { do: 'fail'; text: string };

/** A person's message, and how far the agent is with it. */
export interface Delivery {
  clientMessageId: string;
  queueMessageId: string;
  messageId: string;
  text: string;
  attachments: Attachment[];
  deliveryState: DeliveryState;
  bodyRevision: number;
  committedAt: string;
}

export interface AgentHost {
  conversation: Conversation;
  /** A beat is the pause between two pieces of text, in milliseconds. */
  beat: number;
  /** Aborted when the machine is switched off for good. */
  closed: AbortSignal;
  respond(text: string): Promise<AgentStep[]>;
  writeFile(path: string, content: string): Promise<unknown>;
  committed(change: BodyChange): void;
  /**
   * Reports the session to the index. `attention` is the id of something new for the person: a message, a
   * permission request or a finished run.
   */
  report(attention?: string): void;
  activityChanged(activity: SessionActivity | null): void;
  queueChanged(): void;
}

interface Run {
  id: string;
  stop: AbortController;
  phase: RunPhase;
  toolCalls: number;
}

const PIECE_LENGTH = 16;
const ACTIVITY_REFRESH_MS = 60_000;

/**
 * The agent of one session. It works on one message at a time:
 *
 *   idle ── enqueue ──► running ── end of run ───► next in the queue, or idle
 *                       running ── enqueue ──► the message waits in the queue
 */
export class Agent {
  /** All messages that the agent has begun to answer, oldest first. */
  readonly received: Array<{ clientMessageId: string; text: string }> = [];
  /** The session's status in the index. */
  status: 'active' | 'completed' = 'active';
  private readonly deliveries = new Map<string, Delivery>();
  private readonly permissions = new Map<string, (allowed: boolean) => void>();
  private waiting: Delivery[] = [];
  private run: Run | null = null;
  private lastTime = 0;

  constructor(private readonly host: AgentHost) {}

  get busy(): boolean {
    return this.run !== null;
  }

  get queue(): readonly Delivery[] {
    return this.waiting;
  }

  delivery(clientMessageId: string): Delivery | undefined {
    return this.deliveries.get(clientMessageId);
  }

  /** A message that arrives again gets the same answer as before, and the agent doesn't see it twice. */
  enqueue(
    message: Pick<
      Delivery,
      'clientMessageId' | 'queueMessageId' | 'messageId' | 'text' | 'attachments'
    >,
  ): Delivery {
    const known = this.deliveries.get(message.clientMessageId);
    if (known) return known;
    const delivery: Delivery = {
      ...message,
      deliveryState: this.run ? 'queued' : 'committed',
      bodyRevision: 0,
      committedAt: new Date(this.nextTime()).toISOString(),
    };
    this.deliveries.set(delivery.clientMessageId, delivery);
    this.writeUserMessage(delivery);
    if (this.run) {
      this.waiting.push(delivery);
    } else {
      this.run = newRun();
      // The request is answered before the agent begins.
      setImmediate(() => void this.work(delivery));
    }
    this.host.queueChanged();
    this.host.report();
    return delivery;
  }

  edit(queueMessageId: string, text: string, attachments: Attachment[]): void {
    const delivery = this.find(queueMessageId);
    Object.assign(delivery, { text, attachments });
    this.writeUserMessage(delivery);
    this.host.queueChanged();
  }

  promote(queueMessageId: string): void {
    const delivery = this.find(queueMessageId);
    this.waiting = [delivery, ...this.waiting.filter((other) => other !== delivery)];
    this.host.queueChanged();
  }

  cancel(queueMessageId: string): void {
    const delivery = this.find(queueMessageId);
    this.waiting = this.waiting.filter((other) => other !== delivery);
    delivery.deliveryState = 'cancelled';
    const change = this.host.conversation.remove(delivery.messageId);
    delivery.bodyRevision = change.revision;
    this.host.committed(change);
    this.host.queueChanged();
    this.host.report();
  }

  stop(): void {
    this.run?.stop.abort();
  }

  decide(permissionId: string, optionId: string): void {
    const answer = this.permissions.get(permissionId);
    if (!answer) throw new MachineError('permission_not_found');
    this.permissions.delete(permissionId);
    answer(optionId.startsWith('allow'));
  }

  private find(queueMessageId: string): Delivery {
    const delivery = this.waiting.find((entry) => entry.queueMessageId === queueMessageId);
    if (!delivery) throw new MachineError('queue_message_not_found');
    return delivery;
  }

  private async work(first: Delivery): Promise<void> {
    let next: Delivery | undefined = first;
    while (next && this.run) {
      await this.answer(this.run, next);
      if (this.host.closed.aborted) return;
      next = this.waiting.shift();
      this.run = next ? newRun() : null;
      this.host.queueChanged();
    }
  }

  private async answer(run: Run, delivery: Delivery): Promise<void> {
    this.received.push({ clientMessageId: delivery.clientMessageId, text: delivery.text });
    this.status = 'active';
    const waited = delivery.deliveryState === 'queued';
    this.writeUserMessage(delivery, 'executing', waited);
    this.enter(run, 'thinking');
    // If a run is not reported for some minutes, clients assume that the run has ended. So each phase is
    // reported repeatedly.
    const refresh = setInterval(() => this.enter(run, run.phase), ACTIVITY_REFRESH_MS);
    refresh.unref();

    let outcome: DeliveryState = 'completed';
    try {
      await this.perform(run, await this.host.respond(delivery.text));
    } catch (error) {
      if (this.host.closed.aborted) return;
      if (!run.stop.signal.aborted) {
        outcome = 'failed';
        const content = String((error as Error).message);
        if (content) {
          this.writeAgentMessage(randomUUID(), JSON.stringify({ v: 1, type: 'error', content }));
        }
      }
    } finally {
      clearInterval(refresh);
    }
    this.writeUserMessage(delivery, outcome);
    if (outcome === 'completed') this.status = 'completed';
    this.host.report(run.id);
    this.host.activityChanged(null);
  }

  private async perform(run: Run, steps: AgentStep[]): Promise<void> {
    for (const step of steps) {
      run.stop.signal.throwIfAborted();
      switch (step.do) {
        case 'think':
          this.enter(run, 'thinking');
          await this.beats(run, step.beats ?? 8);
          break;
        case 'say':
          await this.say(run, step.text);
          break;
        case 'tool':
          await this.callTool(run, step);
          break;
        case 'ask': {
          const allowed = await this.ask(run, step);
          await this.perform(run, (allowed ? step.allowed : step.refused) ?? []);
          break;
        }
        case 'fail':
          throw new Error(step.text);
      }
    }
  }

  private async say(run: Run, text: string): Promise<void> {
    this.enter(run, 'streaming_text');
    const id = randomUUID();
    const ts = this.nextTime();
    for (let end = PIECE_LENGTH; ; end += PIECE_LENGTH) {
      this.writeAgentMessage(id, text.slice(0, end), ts);
      if (end >= text.length) break;
      await this.beats(run, 1);
    }
    this.host.report();
  }

  private async callTool(run: Run, step: Extract<AgentStep, { do: 'tool' }>): Promise<void> {
    run.toolCalls += 1;
    this.enter(run, 'tool_running');
    const id = randomUUID();
    const ts = this.nextTime();
    const payload = {
      v: 1,
      type: 'tool',
      name: step.name,
      toolCallId: id,
      toolIndex: run.toolCalls,
      detailRevision: 1,
      detailAvailable: true,
      resultOmitted: true,
    };
    const show = (status: string, durationMs?: number) =>
      this.writeAgentMessage(id, JSON.stringify({ ...payload, status, durationMs }), ts);
    show('running');
    try {
      await this.beats(run, 6);
      if (step.writes) await this.host.writeFile(step.writes.path, step.writes.content);
    } catch (stopped) {
      show('cancelled');
      throw stopped;
    }
    this.host.conversation.toolDetails.set(id, {
      status: 'completed',
      ...(step.command && { command: step.command }),
      argsSummary: step.args,
      result: step.result,
    });
    show('completed', Math.max(0, Date.now() - ts));
  }

  private async ask(run: Run, step: Extract<AgentStep, { do: 'ask' }>): Promise<boolean> {
    const { title, content, choices: [allow, refuse] = ['Allow', 'Decline'] } = step;
    const options: ApprovalOption[] = [
      { id: 'allow_once', name: allow, kind: 'allow_once' },
      { id: 'reject_once', name: refuse, kind: 'reject_once' },
    ];
    const permission = { id: randomUUID(), options };
    const payload = { v: 1, type: 'approval_pending', title, content, source: 'agent', permission };
    this.writeAgentMessage(randomUUID(), JSON.stringify(payload));
    this.host.report(permission.id);
    this.enter(run, 'waiting_approval');
    return new Promise((resolve, reject) => {
      this.permissions.set(permission.id, resolve);
      const { signal } = run.stop;
      signal.addEventListener('abort', () => {
        this.permissions.delete(permission.id);
        reject(signal.reason);
      });
    });
  }

  private async beats(run: Run, count: number): Promise<void> {
    const signal = AbortSignal.any([run.stop.signal, this.host.closed]);
    await pause(count * this.host.beat, undefined, { signal });
  }

  private enter(run: Run, phase: RunPhase): void {
    run.phase = phase;
    this.host.activityChanged({
      runId: run.id,
      runPhase: phase,
      toolCallCount: run.toolCalls,
      canStop: true,
      updatedAt: new Date().toISOString(),
    });
  }

  /**
   * Writes a person's message with its new state. `moveToEnd` is for a message that had to wait: it moves
   * below everything that was written in the meantime.
   */
  private writeUserMessage(
    delivery: Delivery,
    state: DeliveryState = delivery.deliveryState,
    moveToEnd = false,
  ): void {
    const { text, attachments, messageId } = delivery;
    const payload = attachments.length
      ? JSON.stringify({ v: 1, type: 'user', content: text, attachments })
      : text;
    if (moveToEnd) delivery.committedAt = new Date(this.nextTime()).toISOString();
    const change = this.host.conversation.write(
      { id: messageId, role: 'user', ts: Date.parse(delivery.committedAt), payload },
      { deliveryState: state, moveToEnd },
    );
    delivery.deliveryState = state;
    delivery.bodyRevision = change.revision;
    this.host.committed(change);
  }

  /** Conversations are sorted by time, so no two messages have the same millisecond. */
  private nextTime(): number {
    this.lastTime = Math.max(Date.now(), this.lastTime + 1);
    return this.lastTime;
  }

  private writeAgentMessage(id: string, payload: string, ts = this.nextTime()): void {
    this.host.committed(this.host.conversation.write({ id, role: 'agent', ts, payload }));
  }
}

function newRun(): Run {
  return { id: randomUUID(), stop: new AbortController(), phase: 'thinking', toolCalls: 0 };
}
