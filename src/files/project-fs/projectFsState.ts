/*
 * Keeps what a client knows about one lease on a project's files as an immutable state, with a
 * reducer that computes the next state from each event. A new scope starts over under the next
 * generation; other events carry the generation of their request and are dropped when it no longer
 * matches. Answers add directory pages and chunks under the handles of the current lease. When a
 * request is refused, the code of the refusal decides both the next availability and whether the
 * lease is forgotten along with its handles.
 */
import { entriesOfPages } from '@/files/entriesOfPages';
import type {
  ProjectFsDirectoryPage,
  ProjectFsReadChunk,
  ProjectFsRejection,
} from './projectFsProtocol';

/**
 *   scope ─▶ unavailable · permission_denied · offline      nothing is asked until the next scope
 *     │                         ▲
 *     ▼                         │ refused for that reason
 *   ready ──── request ────▶ loading ── any other failure ──▶ error
 *     ▲                       │   ▲                             │
 *     └─────── answer ────────┘   └────────── request ──────────┘
 */
export type ProjectFsAvailability =
  'unavailable' | 'offline' | 'permission_denied' | 'loading' | 'ready' | 'error';

export type ProjectFsUnavailableReason =
  'missing_scope' | 'missing_project_ref' | 'capability_required' | 'missing_daemon_identity';

interface ScopeState {
  accountId: string | null;
  machineId: string | null;
  projectId: string | null;
  availability: ProjectFsAvailability;
  unavailableReason: ProjectFsUnavailableReason | null;
}

interface LeaseState {
  leaseId: string | null;
  rootHandle: string | null;
  rootName: string | null;
  expiresAt: unknown;
  /** Every entry loaded so far, by the handle of its directory. */
  pages: Readonly<Record<string, ProjectFsDirectoryPage>>;
  /** The chunks read so far from offset 0 on, by the handle of their file. */
  reads: Readonly<Record<string, readonly ProjectFsReadChunk[]>>;
}

export interface ProjectFsClientState extends ScopeState, LeaseState {
  /** Grows with each new scope and each lost lease. Events of another generation are ignored. */
  generation: number;
  pendingRequests: number;
  error: ProjectFsRejection | null;
}

type RequestEvent =
  | { type: 'request_started' }
  | {
      type: 'open_succeeded';
      leaseId: string;
      rootHandle: string;
      rootName: string;
      page: ProjectFsDirectoryPage;
      expiresAt: unknown;
    }
  | { type: 'list_succeeded'; page: ProjectFsDirectoryPage; expiresAt: unknown }
  | { type: 'read_succeeded'; page: ProjectFsReadChunk }
  | { type: 'closed' }
  | { type: 'request_failed'; error: ProjectFsRejection };

export type ProjectFsClientEvent =
  ({ type: 'replace_scope' } & ScopeState) | ({ generation: number } & RequestEvent);

const NO_LEASE: LeaseState = {
  leaseId: null,
  rootHandle: null,
  rootName: null,
  expiresAt: null,
  pages: {},
  reads: {},
};

/** After these refusals, no more requests are sent. */
const BLOCKING = new Map<string, 'unavailable' | 'offline' | 'permission_denied'>([
  ['capability_required', 'unavailable'],
  ['machine_offline', 'offline'],
  ['permission_denied', 'permission_denied'],
]);

/**
 * Undefined for a code that does not block. The reducer then falls back to 'error', which a
 * further request can leave again.
 */
export const blockedBy = (code: string) => BLOCKING.get(code);

/**
 * Contains the blocking codes too, so a refusal that stops all requests also drops the lease.
 */
const LEASE_ENDING = new Set([
  ...BLOCKING.keys(),
  'project_not_found',
  'project_scope_changed',
  'handle_invalid',
  'handle_expired',
  'protocol_error',
]);

export const shouldClearOpaqueState = (code: string): boolean => LEASE_ENDING.has(code);

export const createProjectFsClientState = (): ProjectFsClientState => ({
  ...NO_LEASE,
  generation: 0,
  accountId: null,
  machineId: null,
  projectId: null,
  availability: 'unavailable',
  unavailableReason: 'missing_scope',
  pendingRequests: 0,
  error: null,
});

export function reduceProjectFsClientState(
  state: ProjectFsClientState,
  event: ProjectFsClientEvent,
): ProjectFsClientState {
  if (event.type === 'replace_scope') {
    const { type: _, ...scope } = event;
    // The generation comes last because the fresh state resets it to 0. Counting on from the old
    // one keeps late answers out: after generation 3 the new scope has 4, and an answer marked 3
    // is ignored.
    return { ...createProjectFsClientState(), ...scope, generation: state.generation + 1 };
  }
  if (event.generation !== state.generation) return state;
  // The common base of all answers. With two requests pending, the first answer already gives
  // 'ready', with `pendingRequests` at 1.
  const answered: ProjectFsClientState = {
    ...state,
    availability: 'ready',
    pendingRequests: Math.max(0, state.pendingRequests - 1),
    error: null,
  };

  switch (event.type) {
    case 'request_started':
      // Counts from `state`, because `answered` has already subtracted one.
      return { ...answered, availability: 'loading', pendingRequests: state.pendingRequests + 1 };
    case 'open_succeeded': {
      const { leaseId, rootHandle, rootName, expiresAt, page } = event;
      const pages = { [page.directoryHandle]: page };
      // Replaces all pages and chunks, since their keys are handles of the previous lease.
      const lease = { leaseId, rootHandle, rootName, expiresAt, pages, reads: {} };
      return { ...answered, ...lease, unavailableReason: null };
    }
    case 'list_succeeded': {
      const { page, expiresAt } = event;
      // The lease was closed or replaced before the answer arrived.
      if (page.leaseId !== state.leaseId) return answered;
      // Cursor 0 starts the folder's list anew; a later page continues the entries known so far.
      const before = page.cursor === 0 ? [] : (state.pages[page.directoryHandle]?.entries ?? []);
      const entries = entriesOfPages(before, page.entries);
      // The merged page covers the folder from its beginning, hence cursor 0, while `nextCursor`
      // stays that of the newest page.
      const whole = { ...page, cursor: 0, entries };
      return { ...answered, expiresAt, pages: { ...state.pages, [page.directoryHandle]: whole } };
    }
    case 'read_succeeded': {
      const { leaseId, fileHandle, offset, expiresAt } = event.page;
      if (leaseId !== state.leaseId) return answered;
      // Reading from offset 0 discards the earlier chunks of the file. Other chunks are appended
      // in the order in which their answers arrive.
      const chunks = [...(offset === 0 ? [] : (state.reads[fileHandle] ?? [])), event.page];
      return { ...answered, expiresAt, reads: { ...state.reads, [fileHandle]: chunks } };
    }
    case 'closed':
      return { ...answered, ...NO_LEASE };
    case 'request_failed': {
      const { error } = event;
      const failed: ProjectFsClientState = {
        ...answered,
        availability: blockedBy(error.code) ?? 'error',
        ...(error.code === 'capability_required' && { unavailableReason: error.code }),
        error,
      };
      if (!shouldClearOpaqueState(error.code)) return failed;
      // The next generation makes the reducer ignore answers to requests still running under the
      // lost lease. Those answers can then no longer lower the count, so it is set to 0 here.
      return { ...failed, ...NO_LEASE, generation: state.generation + 1, pendingRequests: 0 };
    }
  }
}
