import type { Reader } from '@/model/read/fields';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { createListeners } from '@/model/screen/eventBus';
import { isRecord } from '@/model/value/isRecord';
import { MACHINE_OFFLINE, PROTOCOL_ERROR, ProjectFsClientError } from './projectFsError';
import * as protocol from './projectFsProtocol';
import {
  blockedBy,
  createProjectFsClientState,
  type ProjectFsClientEvent,
  type ProjectFsClientState,
  reduceProjectFsClientState,
} from './projectFsState';
import { type ProjectFsActiveScope, type ProjectFsContext, resolveContext } from './resolveContext';

export type RequestProjectFs = (
  machineId: string,
  method: protocol.ProjectFsMethod,
  params: Record<string, unknown>,
) => Promise<Pick<RelayResponseFrame, 'ok' | 'payload'>>;

type UnderLease<Params> = Omit<Params, keyof protocol.ProjectFsCloseParams>;

interface Exchange<Answer> {
  method: protocol.ProjectFsMethod;
  params: object;
  parseParams: Reader<object>;
  parseAnswer: Reader<Answer>;
  /** Whether the answer belongs to this request. */
  echoes?: (answer: Answer) => boolean;
  succeeded: (answer: Answer, generation: number) => ProjectFsClientEvent;
}

/**
 * Browses one project on one machine. Account, machine and project are its _scope_. Answers for an earlier
 * scope or lease are ignored.
 */
export class ProjectFsClient {
  private state = createProjectFsClientState();
  private active: ProjectFsActiveScope | null = null;
  private configuredKey: string | null = null;
  private changed = createListeners<ProjectFsClientState>();
  private readonly pending = new Set<AbortController>();

  constructor(private readonly requestProjectFs: RequestProjectFs) {}

  getState = (): ProjectFsClientState => this.state;

  subscribe = (listener: (state: ProjectFsClientState) => void): (() => void) =>
    this.changed.subscribe(listener);

  setContext(context: ProjectFsContext): void {
    const { contextKey, active, availability, unavailableReason } = resolveContext(context);
    if (contextKey === this.configuredKey) return;
    this.active = active;
    this.configuredKey = contextKey;
    this.dispatch({
      type: 'replace_scope',
      accountId: context.accountId,
      machineId: context.machine?.id ?? null,
      projectId: context.project?.id ?? null,
      availability,
      unavailableReason,
    });
  }

  /** Requests a new lease. An earlier lease is not closed, and expires by itself. */
  async open(limit: number = protocol.PROJECT_FS_LIMITS.defaultDirectoryPageItems) {
    return this.request(this.requireReady(), {
      method: 'project.fs.open',
      params: { limit },
      parseParams: protocol.parseProjectFsOpenParams,
      parseAnswer: protocol.parseProjectFsOpenResult,
      succeeded: ({ root, ...lease }, generation) => ({
        type: 'open_succeeded',
        generation,
        ...lease,
        rootHandle: root.handle,
        rootName: root.name,
      }),
    });
  }

  async list(asked: UnderLease<protocol.ProjectFsListParams>) {
    const scope = this.requireReady();
    const leaseId = this.requireLease();
    return this.request(scope, {
      method: 'project.fs.list',
      params: { ...asked, leaseId },
      parseParams: protocol.parseProjectFsListParams,
      parseAnswer: protocol.parseProjectFsListResult,
      echoes: (page) =>
        page.leaseId === leaseId &&
        page.directoryHandle === asked.directoryHandle &&
        page.cursor === (asked.cursor ?? 0),
      succeeded: (page, generation) => ({
        type: 'list_succeeded',
        generation,
        page,
        expiresAt: page.expiresAt,
      }),
    });
  }

  async read(asked: UnderLease<protocol.ProjectFsReadParams>) {
    const scope = this.requireReady();
    const leaseId = this.requireLease();
    return this.request(scope, {
      method: 'project.fs.read',
      params: { ...asked, leaseId },
      parseParams: protocol.parseProjectFsReadParams,
      parseAnswer: protocol.parseProjectFsReadResult,
      echoes: (chunk) =>
        chunk.leaseId === leaseId &&
        chunk.fileHandle === asked.fileHandle &&
        chunk.offset === asked.offset,
      succeeded: (page, generation) => ({ type: 'read_succeeded', generation, page }),
    });
  }

  async close() {
    return this.request(this.requireReady(), {
      method: 'project.fs.close',
      params: { leaseId: this.requireLease() },
      parseParams: protocol.parseProjectFsCloseParams,
      parseAnswer: protocol.parseProjectFsCloseResult,
      succeeded: (_, generation) => ({ type: 'closed', generation }),
    });
  }

  /** Ends the client without closing the lease, which expires by itself. */
  dispose(): void {
    this.invalidate();
    this.active = null;
    this.configuredKey = null;
    this.changed = createListeners();
  }

  private requireReady(): ProjectFsActiveScope {
    const scope = this.active;
    if (!scope) throw new ProjectFsClientError('unavailable');
    // Sets the availability to "offline", so that the call fails below.
    if (!scope.machineOnline) this.replaceTransportState(scope);
    const { availability } = this.state;
    if (availability === 'ready' || availability === 'loading' || availability === 'error') {
      return scope;
    }
    throw new ProjectFsClientError(availability);
  }

  private requireLease(): string {
    if (!this.state.leaseId) throw new ProjectFsClientError('unavailable');
    return this.state.leaseId;
  }

  private async request<Answer>(scope: ProjectFsActiveScope, exchange: Exchange<Answer>) {
    const { generation } = this.state;
    const params = exchange.parseParams({ ...exchange.params, projectRef: scope.projectRef });
    if (!params) throw this.protocolFailure(generation);

    const request = new AbortController();
    this.pending.add(request);
    this.dispatch({ type: 'request_started', generation });
    const send = async () => this.requestProjectFs(scope.machineId, exchange.method, { ...params });
    const response = await abortable(send(), request.signal).catch(() => null);
    this.pending.delete(request);

    // A change of the scope or the generation aborts all running requests.
    if (request.signal.aborted) throw new ProjectFsClientError('stale');
    if (!response) {
      this.applyFailure(generation, MACHINE_OFFLINE);
      throw new ProjectFsClientError('offline', MACHINE_OFFLINE);
    }
    if (!response.ok) throw this.remoteFailure(response.payload, generation);
    const answer = exchange.parseAnswer(response.payload);
    if (!answer || exchange.echoes?.(answer) === false) throw this.protocolFailure(generation);
    this.dispatch(exchange.succeeded(answer, generation));
    return answer;
  }

  private remoteFailure(payload: unknown, generation: number): ProjectFsClientError {
    const rejection = protocol.parseProjectFsRejection(isRecord(payload) && payload.rejection);
    if (!rejection) return this.protocolFailure(generation);
    this.applyFailure(generation, rejection);
    return new ProjectFsClientError(blockedBy(rejection.code) ?? 'remote', rejection);
  }

  private protocolFailure(generation: number): ProjectFsClientError {
    this.applyFailure(generation, PROTOCOL_ERROR);
    return new ProjectFsClientError('protocol', PROTOCOL_ERROR);
  }

  private applyFailure(generation: number, error: protocol.ProjectFsRejection): void {
    this.dispatch({ type: 'request_failed', generation, error });
  }

  private replaceTransportState({ accountId, machineId, projectId }: ProjectFsActiveScope): void {
    const scope = { accountId, machineId, projectId, unavailableReason: null };
    this.dispatch({ type: 'replace_scope', ...scope, availability: 'offline' });
  }

  private invalidate(): void {
    for (const request of this.pending) request.abort();
    this.pending.clear();
  }

  private dispatch(event: ProjectFsClientEvent): void {
    const state = reduceProjectFsClientState(this.state, event);
    if (state === this.state) return;
    // The listeners are called last. If one of them starts a request, the request has the new generation.
    if (state.generation !== this.state.generation) this.invalidate();
    this.state = state;
    this.changed.publish(state);
  }
}

/** Rejects at once when the signal is aborted. The work itself goes on, and its result is ignored. */
function abortable<Result>(work: Promise<Result>, signal: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(new ProjectFsClientError('stale'));
    if (signal.aborted) abort();
    signal.addEventListener('abort', abort);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}
