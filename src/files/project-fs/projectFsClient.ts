import { createStore } from 'zustand/vanilla';
import { entriesOfPages } from '@/files/entriesOfPages';
import { singleFlight } from '@/model/async/singleFlight';
import type { Reader } from '@/model/read/fields';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { isRecord } from '@/model/value/isRecord';
import {
  ENTRY_NOT_FOUND,
  MACHINE_OFFLINE,
  PERMISSION_DENIED,
  PROTOCOL_ERROR,
  ProjectFsClientError,
  rejectionOf,
  staleRequest,
  UNAVAILABLE,
} from './projectFsError';
import * as protocol from './projectFsProtocol';
import {
  type ProjectFsAvailability,
  type ProjectFsContext,
  resolveContext,
} from './resolveContext';

export type RequestProjectFs = (
  machineId: string,
  method: protocol.ProjectFsMethod,
  params: Record<string, unknown>,
) => Promise<Pick<RelayResponseFrame, 'ok' | 'payload'>>;

/** The path of the project's own folder. Every other path begins with a slash: "/src/main.ts". */
export const PROJECT_FOLDER = '';

export const folderOf = (path: string): string => path.slice(0, path.lastIndexOf('/'));

export interface ProjectEntry extends Omit<protocol.ProjectFsEntry, 'handle'> {
  path: string;
}

export interface ProjectFolder {
  entries: readonly ProjectEntry[];
  /** Where the next page begins. Null if all entries are known. */
  nextCursor: number | null;
}

export interface ProjectFsClientState {
  availability: ProjectFsAvailability;
  /** The folders that were listed, by their paths. */
  folders: Readonly<Record<string, ProjectFolder>>;
}

interface Lease {
  id: string;
  /** The handles that the machine has returned under this lease, by path. */
  handles: Map<string, string>;
}

/** The machine refuses an old lease or handle with one of these codes. */
const LEASE_ENDED = new Set(['handle_expired', 'handle_invalid', 'project_scope_changed']);

/** The reasons for which the machine refuses all requests about a project. */
const BLOCKED = new Map<string, ProjectFsAvailability>([
  ['machine_offline', 'offline'],
  ['permission_denied', 'permission_denied'],
  ['capability_required', 'unavailable'],
]);

const REFUSALS = {
  offline: MACHINE_OFFLINE,
  permission_denied: PERMISSION_DENIED,
  unavailable: UNAVAILABLE,
};

/**
 * Browses one project on one machine. Callers name files by their paths. The machine knows only the handles of
 * a lease, which ends after a while, for example when the computer sleeps. The client then opens a new lease,
 * finds the file in it by its path, and repeats the request.
 */
export class ProjectFsClient {
  private readonly store = createStore<ProjectFsClientState>(() => ({
    availability: 'unavailable',
    folders: {},
  }));
  private context = resolveContext({ accountId: null, machine: null, project: null });
  private lease: Lease | null = null;
  private isDisposed = false;

  readonly getState = this.store.getState;
  readonly subscribe = this.store.subscribe;

  constructor(private readonly requestProjectFs: RequestProjectFs) {}

  setContext(context: ProjectFsContext): void {
    const before = this.context;
    this.context = resolveContext(context);
    const { availability } = this.context;
    if (availability !== before.availability) this.store.setState({ availability });
  }

  /**
   * Opens a new lease, and lists the project's folder and all open folders again. All other folders are
   * forgotten, so that they are listed when they are opened.
   */
  async open(isOpen: (path: string) => boolean = () => false): Promise<void> {
    const { page } = await this.openLease();
    const open = Object.entries(this.getState().folders).filter(([path]) => isOpen(path));
    this.show(PROJECT_FOLDER, page, Object.fromEntries(open));
    // An outer folder comes before the folders in it, because its page has their handles.
    for (const path of open.map(([path]) => path).sort()) {
      await this.list(path).catch((error) => {
        if (rejectionOf(error).code !== ENTRY_NOT_FOUND.code) throw error;
      });
    }
  }

  /** Lists one page of a folder, and adds its entries to those of earlier pages. */
  async list(path: string, cursor = 0): Promise<void> {
    this.show(path, await this.underLease((lease) => this.listPage(lease, path, cursor)));
  }

  read(path: string, offset: number, limitBytes: number): Promise<protocol.ProjectFsReadChunk> {
    return this.underLease(async (lease) => {
      const fileHandle = await this.handleOf(lease, path);
      return this.request(
        'project.fs.read',
        { leaseId: lease.id, fileHandle, offset, limitBytes, encoding: 'binary' },
        protocol.parseProjectFsReadResult,
        (chunk) =>
          chunk.leaseId === lease.id && chunk.fileHandle === fileHandle && chunk.offset === offset,
      );
    });
  }

  /** Ends the lease, if there is one. */
  async close(): Promise<void> {
    const { lease } = this;
    if (!lease) return;
    this.lease = null;
    const { parseProjectFsCloseResult } = protocol;
    await this.request('project.fs.close', { leaseId: lease.id }, parseProjectFsCloseResult);
  }

  /** Ends the client without closing the lease, which expires by itself. */
  dispose(): void {
    this.isDisposed = true;
  }

  private show(
    path: string,
    { cursor, entries, nextCursor }: protocol.ProjectFsDirectoryPage,
    folders = this.getState().folders,
  ): void {
    const before = cursor === 0 ? [] : (folders[path]?.entries ?? []);
    const more = entries.map(({ handle: _, ...entry }) => ({
      ...entry,
      path: `${path}/${entry.name}`,
    }));
    const folder = { entries: entriesOfPages(before, more), nextCursor };
    this.store.setState({ folders: { ...folders, [path]: folder } });
  }

  /** Requests that need a new lease at the same time share one. */
  private readonly openLease = singleFlight(async () => {
    const { leaseId, root, page } = await this.request(
      'project.fs.open',
      { limit: protocol.PROJECT_FS_LIMITS.defaultDirectoryPageItems },
      protocol.parseProjectFsOpenResult,
    );
    const lease: Lease = { id: leaseId, handles: new Map([[PROJECT_FOLDER, root.handle]]) };
    learnHandles(lease, PROJECT_FOLDER, page);
    this.lease = lease;
    return { lease, page };
  });

  /** Sends a request with the current lease. If that has ended, repeats the request once with a new one. */
  private async underLease<Answer>(send: (lease: Lease) => Promise<Answer>): Promise<Answer> {
    const lease = this.lease ?? (await this.openLease()).lease;
    try {
      return await send(lease);
    } catch (error) {
      if (!(error instanceof ProjectFsClientError && LEASE_ENDED.has(error.code))) throw error;
    }
    // Another request may already have opened a new lease.
    if (this.lease === lease) this.lease = null;
    return send(this.lease ?? (await this.openLease()).lease);
  }

  private async listPage(lease: Lease, path: string, cursor: number) {
    const directoryHandle = await this.handleOf(lease, path);
    const page = await this.request(
      'project.fs.list',
      { leaseId: lease.id, directoryHandle, cursor },
      protocol.parseProjectFsListResult,
      (answer) =>
        answer.leaseId === lease.id &&
        answer.directoryHandle === directoryHandle &&
        answer.cursor === cursor,
    );
    learnHandles(lease, path, page);
    return page;
  }

  /** If the handle is not known yet, searches for the name in its folder. */
  private async handleOf(lease: Lease, path: string): Promise<string> {
    for (let cursor: number | null = 0; ; ) {
      const handle = lease.handles.get(path);
      if (handle) return handle;
      if (cursor === null) throw new ProjectFsClientError(ENTRY_NOT_FOUND);
      ({ nextCursor: cursor } = await this.listPage(lease, folderOf(path), cursor));
    }
  }

  private async request<Answer>(
    method: protocol.ProjectFsMethod,
    params: object,
    parse: Reader<Answer>,
    isExpected: (answer: Answer) => boolean = () => true,
  ): Promise<Answer> {
    const { context } = this;
    if (context.availability !== 'ready') {
      throw new ProjectFsClientError(REFUSALS[context.availability]);
    }
    const { availability, machineId, projectRef } = context;
    this.store.setState({ availability });
    const response = await this.requestProjectFs(machineId, method, {
      ...params,
      projectRef,
    }).catch(() => ({ ok: false, payload: { rejection: MACHINE_OFFLINE } }));
    if (this.isDisposed) throw staleRequest();
    if (response.ok) {
      const answer = parse(response.payload);
      if (answer && isExpected(answer)) return answer;
      throw new ProjectFsClientError(PROTOCOL_ERROR);
    }
    const { rejection } = isRecord(response.payload) ? response.payload : {};
    const refusal = protocol.parseProjectFsRejection(rejection) ?? PROTOCOL_ERROR;
    const blocked = BLOCKED.get(refusal.code);
    if (blocked) this.store.setState({ availability: blocked });
    throw new ProjectFsClientError(refusal);
  }
}

function learnHandles(
  { handles }: Lease,
  folder: string,
  { entries }: protocol.ProjectFsDirectoryPage,
): void {
  for (const { name, handle } of entries) handles.set(`${folder}/${name}`, handle);
}
