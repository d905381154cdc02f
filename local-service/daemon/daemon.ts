import { randomUUID } from 'node:crypto';
import type { Attachment } from '@/model/attachment';
import type { MessageEnvelope } from '@/model/messagePayload';
import type { Session, SessionActivity, SessionPatch } from '@/model/session';
import type { PersonalSyncIdentity } from '@/model/sessionSync';
import { MachineError } from '../errors';
import { DATA_EPOCH, PROTOCOL_VERSION } from '../protocol';
import { Agent, type AgentStep, type Delivery } from './agent';
import { type BodyChange, Conversation, type DeliveryState, type ToolDetail } from './conversation';
import { Files } from './files';
import { demoReply } from './replies';
import { BodyStreams, type Caller, type StreamRequest, toMutations } from './streams';
import { type TransferStart, Transfers } from './transfers';

/** What the machine's daemon needs of the service. */
export interface DaemonService {
  online(): boolean;
  session(id: string): Session | undefined;
  updateSession(id: string, patch: SessionPatch): void;
  setActivity(id: string, activity: SessionActivity | null): void;
  queueChanged(sessionId: string, queue: Record<string, unknown>): void;
  bindRoomAgent(request: RoomAgentBinding): Record<string, unknown>;
}

export interface RoomAgentBinding {
  roomId: string;
  agentIdentityId: string;
  kivoSessionId: string;
  agentType: string;
  activationMode?: 'auto_follow' | 'mention_only' | 'paused';
  bindingId?: string;
}

export interface SeedMessage {
  role: 'user' | 'agent';
  payload: string;
  id?: string;
  ts?: number;
  deliveryState?: DeliveryState;
  /** For a tool call: what "session.tool.detail" tells about it. */
  detail?: ToolDetail;
}

interface Desk {
  conversation: Conversation;
  agent: Agent;
}

interface SessionRequest {
  sessionId: string;
}

/** These requests carry the identity of the daemon, and their answers repeat it. */
const PERSONAL = /^(chat\.|session\.|fs\.transfer\.)/;

/** Stands for the program on the user's computer: conversations, their agents, and the files. */
export class Daemon {
  installationId = newInstallationId();
  /** Whether a sent message enters the conversation under the client's id or one of the machine's. */
  messageIds: 'client' | 'machine' = 'client';
  readonly files: Files;
  readonly streams = new BodyStreams();
  /** Answers for the next messages, in place of the demo agent's. */
  readonly scripts: AgentStep[][] = [];
  private readonly transfers: Transfers;
  private readonly desks = new Map<string, Desk>();
  private readonly unreported = new Map<string, string | undefined>();
  private readonly closing = new AbortController();

  constructor(
    private readonly service: DaemonService,
    folder: string,
    private readonly beat: number,
  ) {
    this.files = new Files(folder);
    this.transfers = new Transfers(this.files);
  }

  get identity(): PersonalSyncIdentity {
    return {
      protocolVersion: PROTOCOL_VERSION,
      dataEpoch: DATA_EPOCH,
      daemonInstallationId: this.installationId,
    };
  }

  async request(method: string, params: Record<string, unknown>, caller: Caller): Promise<object> {
    const answer = Object.hasOwn(this.methods, method) ? this.methods[method] : undefined;
    if (!answer) throw new MachineError(`unknown method ${method}`);
    if (!PERSONAL.test(method)) return (await answer(params as never, caller)) ?? {};
    const { identity } = this;
    if (
      params.protocolVersion !== identity.protocolVersion ||
      params.dataEpoch !== identity.dataEpoch ||
      params.daemonInstallationId !== identity.daemonInstallationId
    ) {
      throw new MachineError('daemon_identity_mismatch');
    }
    if (typeof params.sessionId === 'string') this.requireSession(params.sessionId, caller);
    return { ...identity, ...(await answer(params as never, caller)) };
  }

  /** Fills a conversation that took place before. */
  seed(sessionId: string, messages: SeedMessage[]): void {
    const { conversation } = this.desk(sessionId);
    const start = Date.now() - messages.length * 1000;
    for (const [index, message] of messages.entries()) {
      const { role, payload, id = randomUUID(), ts = start + index * 1000, detail } = message;
      const deliveryState = message.deliveryState ?? (role === 'user' ? 'completed' : undefined);
      conversation.write({ id, role, ts, payload }, { deliveryState });
      if (detail) conversation.toolDetails.set(id, detail);
    }
  }

  /** Something that the machine writes into a conversation by itself. */
  write(sessionId: string, message: Omit<MessageEnvelope, 'sessionId'>): void {
    this.committed(sessionId, this.desk(sessionId).conversation.write(message));
    this.report(sessionId, message.id);
  }

  desk(sessionId: string): Desk {
    const known = this.desks.get(sessionId);
    if (known) return known;
    const conversation = new Conversation(sessionId);
    const agent = new Agent({
      conversation,
      beat: this.beat,
      closed: this.closing.signal,
      respond: async (text) => this.scripts.shift() ?? (await this.demoReply(sessionId, text)),
      committed: (change) => this.committed(sessionId, change),
      report: (attention) => this.report(sessionId, attention),
      activityChanged: (activity) => this.service.setActivity(sessionId, activity),
      queueChanged: () => this.service.queueChanged(sessionId, this.queueOf(sessionId)),
    });
    const desk = { conversation, agent };
    this.desks.set(sessionId, desk);
    return desk;
  }

  forget(sessionId: string): void {
    this.desks.get(sessionId)?.agent.stop();
    this.desks.delete(sessionId);
  }

  /** As after a fresh installation on the same computer: every stream ends. */
  reinstall(): void {
    this.installationId = newInstallationId();
    this.streams.closeAll();
  }

  /** Back on the network: tells the service what happened meanwhile. */
  reconnected(): void {
    for (const [sessionId, attention] of this.unreported) this.report(sessionId, attention);
  }

  /** Sends revisions to the open streams. `overrides` replace members of the event. */
  sendDelta(sessionId: string, changes: BodyChange[], overrides?: Record<string, unknown>): void {
    const session = this.service.session(sessionId);
    if (!session || session.deletedAt || !this.service.online()) return;
    this.streams.send(this.identity, session, changes, overrides);
  }

  close(): void {
    this.closing.abort();
  }

  private readonly methods: Record<
    string,
    (params: never, caller: Caller) => object | undefined | Promise<object | undefined>
  > = {
    'session.history.sync': (request: {
      sessionId: string;
      syncId: string;
      afterRevision: number;
      limit: number;
    }) => {
      const { sessionId, syncId, afterRevision } = request;
      const { conversation } = this.desk(sessionId);
      const targetRevision = conversation.revision;
      const fromRevision = Math.min(afterRevision, targetRevision);
      const changes = conversation.since(fromRevision, request.limit);
      const toRevision = fromRevision + changes.length;
      return {
        sessionId,
        syncId,
        fromRevision,
        toRevision,
        targetRevision,
        hasMore: toRevision < targetRevision,
        mutations: toMutations(this.identity, sessionId, syncId, changes),
      };
    },

    'session.body.replica.subscribe': (request: StreamRequest, caller) => {
      this.streams.open(request, caller);
      const { streamId, appInstallationId, generation } = request;
      const highWatermarks = [...this.desks.values()]
        .filter(({ conversation }) => {
          const session = this.service.session(conversation.sessionId);
          return session?.userId === caller.accountId && !session.deletedAt;
        })
        .map(({ conversation: { sessionId, revision } }) => ({
          sessionId,
          bodyRevision: revision,
        }));
      return { appInstallationId, streamId, generation, highWatermarks };
    },

    'session.body.replica.unsubscribe': (request: StreamRequest) => {
      this.streams.close(request);
      return {};
    },

    'chat.enqueue': (
      request: SessionRequest & {
        text: string;
        clientMessageId: string;
        queueMessageId?: string;
        attachments?: Attachment[];
      },
    ) => {
      const { sessionId, text, clientMessageId, attachments = [] } = request;
      const delivery = this.desk(sessionId).agent.enqueue({
        clientMessageId,
        queueMessageId: request.queueMessageId ?? clientMessageId,
        messageId: this.messageIds === 'client' ? clientMessageId : `message_${randomUUID()}`,
        text,
        attachments,
      });
      return { ...acknowledge(sessionId, delivery), queue: this.queueOf(sessionId) };
    },

    'session.message.status': (request: SessionRequest & { clientMessageId: string }) => {
      const { sessionId, clientMessageId } = request;
      const delivery = this.desk(sessionId).agent.delivery(clientMessageId);
      if (!delivery) return { sessionId, clientMessageId, state: 'not_found' };
      return { ...acknowledge(sessionId, delivery), state: delivery.deliveryState };
    },

    'chat.abort': ({ sessionId }: SessionRequest) => {
      this.desk(sessionId).agent.stop();
      return {};
    },

    'chat.queue.get': ({ sessionId }: SessionRequest) => ({ queue: this.queueOf(sessionId) }),

    'chat.queue.delete': (request: SessionRequest & { queueMessageId: string }) => {
      this.desk(request.sessionId).agent.cancel(request.queueMessageId);
      return { queue: this.queueOf(request.sessionId) };
    },

    'chat.queue.promote': (request: SessionRequest & { queueMessageId: string }) => {
      this.desk(request.sessionId).agent.promote(request.queueMessageId);
      return { queue: this.queueOf(request.sessionId) };
    },

    'chat.queue.edit': (
      request: SessionRequest & {
        queueMessageId: string;
        text: string;
        attachments?: Attachment[];
      },
    ) => {
      const { sessionId, queueMessageId, text, attachments = [] } = request;
      this.desk(sessionId).agent.edit(queueMessageId, text, attachments);
      return { queue: this.queueOf(sessionId) };
    },

    'session.tool.detail': (request: SessionRequest & { toolCallId: string; maxBytes: number }) => {
      const { conversation } = this.desk(request.sessionId);
      const detail = conversation.toolDetails.get(request.toolCallId);
      if (!detail) return { detailStatus: 'unavailable', reason: 'tool_detail_expired' };
      const bytes = Buffer.from(detail.result);
      const result = bytes.subarray(0, request.maxBytes).toString('utf8');
      const resultOmitted = bytes.length > request.maxBytes;
      return { detailStatus: 'available', ...detail, result, resultOmitted };
    },

    'session.refresh': ({ sessionId }: SessionRequest) => {
      this.report(sessionId);
      return {};
    },

    'agent.permission.respond': (
      request: SessionRequest & { permissionId: string; optionId: string },
      caller,
    ) => {
      this.requireSession(request.sessionId, caller);
      this.desk(request.sessionId).agent.decide(request.permissionId, request.optionId);
      return {};
    },

    'agent.workspace.validate': async ({ workDir }: { workDir: string }) => {
      await this.files.locate(workDir).catch(() => {
        throw new MachineError('agent_validation_workdir_not_found');
      });
      return { ready: true };
    },

    'room.agent.bind-managed': (request: RoomAgentBinding) => ({
      binding: this.service.bindRoomAgent(request),
    }),

    'room.agent.restart-managed': (request: RoomAgentBinding) => ({
      binding: this.service.bindRoomAgent(request),
    }),

    'models.refresh': () => ({}),
    'agents.refresh': () => ({}),

    'fs.ls': ({ path }: { path: string }) => this.files.list(path),
    'fs.read': (request: { path: string; offset?: number; length?: number; encoding: string }) =>
      request.encoding === 'base64'
        ? this.files.readPart(request.path, request.offset ?? 0, request.length ?? 786_432)
        : this.files.readWhole(request.path),
    'fs.write': async ({ path, content }: { path: string; content: string }) => ({
      path: await this.files.write(path, content),
    }),
    'fs.rename': async ({ path, newName }: { path: string; newName: string }) => {
      await this.files.rename(path, newName);
      return {};
    },

    'fs.transfer.start': (request: TransferStart) => this.transfers.start(request),
    'fs.transfer.chunk': (request: Parameters<Transfers['chunk']>[0]) =>
      this.transfers.chunk(request),
    'fs.transfer.finish': ({ transferId }: { transferId: string }) =>
      this.transfers.finish(transferId),
    'fs.transfer.abort': ({ transferId }: { transferId: string }) =>
      this.transfers.abort(transferId),
  };

  private async demoReply(sessionId: string, text: string): Promise<AgentStep[]> {
    const workDir = this.service.session(sessionId)?.workDir ?? '~';
    const { path, entries } = await this.files
      .list(workDir)
      .catch(() => ({ path: workDir, entries: [] }));
    return demoReply(text, path, entries.map(({ name }) => name).sort());
  }

  private requireSession(sessionId: string, caller: Caller): void {
    const session = this.service.session(sessionId);
    if (!session || session.deletedAt || session.userId !== caller.accountId) {
      throw new MachineError('session_not_found');
    }
  }

  private committed(sessionId: string, change: BodyChange): void {
    this.sendDelta(sessionId, [change]);
  }

  private report(sessionId: string, attention?: string): void {
    const session = this.service.session(sessionId);
    if (!session || session.deletedAt) return;
    if (!this.service.online()) {
      this.unreported.set(sessionId, attention ?? this.unreported.get(sessionId));
      return;
    }
    this.unreported.delete(sessionId);
    const summary = this.desk(sessionId).conversation.summary();
    this.service.updateSession(sessionId, {
      ...summary,
      localReady: true,
      lastBodyCommittedAt: new Date().toISOString(),
      lastActivityAt: summary.lastVisibleEventAt ?? session.lastActivityAt,
      ...(!session.title && { title: summary.lastMessagePreview?.slice(0, 40) ?? '' }),
      ...(attention && {
        attentionCount: (session.attentionCount ?? 0) + 1,
        lastAttentionId: attention,
      }),
    });
  }

  private queueOf(sessionId: string) {
    const { agent } = this.desk(sessionId);
    const pending = agent.queue.map((delivery) => ({
      id: delivery.queueMessageId,
      clientMessageId: delivery.clientMessageId,
      sessionId,
      text: delivery.text,
      attachments: delivery.attachments,
      createdAt: delivery.committedAt,
    }));
    return {
      ...this.identity,
      sessionId,
      busy: agent.busy,
      pending,
      visiblePending: pending,
      controllablePending: pending,
    };
  }
}

function acknowledge(sessionId: string, delivery: Delivery) {
  const { text, attachments, ...acknowledgement } = delivery;
  return { sessionId, ...acknowledgement };
}

const newInstallationId = () => `daemon_${randomUUID()}`;
