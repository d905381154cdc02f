import type {
  DesktopAccountSnapshot,
  DesktopAccountStatus,
  DesktopAccountSyncEvent,
} from '@/desktop/bridge/readAccountSync';
import { isAccountSnapshot, readAccountEvent } from '@/desktop/bridge/readAccountSync';
import {
  readDesktopCanonicalProject,
  readDesktopCreatedSession,
  readDesktopMachineAnswer,
  readDesktopProjectAliases,
  readDesktopSessionPage,
} from '@/desktop/bridge/resultReaders';
import { backoff } from '@/model/async/backoff';
import { errorMessage } from '@/model/failure/errorMessage';
import type { RelayEventFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import { createListeners } from '@/model/screen/eventBus';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import { type DesktopSyncFacet, getDesktopFacet } from '@/platform/desktopHost/bridge';
import { DesktopHostError, unwrapDesktopResult } from '@/platform/desktopHost/call';
import type { NativeCleanupPolicy } from '@/sync/engine/sessionDeletions';
import type { SessionPageOptions } from '@/sync/engine/sessionLists';
import type { ReadWatermark, SessionUserStateChange } from '@/sync/engine/waitingChanges';

const CONNECT_TIMEOUT_MS = 10_000;
const START_RETRY = { baseMs: 1000, maxMs: 30_000 };

export class DesktopAccountRuntimeError extends DesktopHostError {
  override name = 'DesktopAccountRuntimeError';
}

export interface DesktopAccountRuntimeState {
  /** The revision of the last applied snapshot or event; 0 before the first. */
  revision: number;
  accountId: string | null;
  /** Null before the first snapshot. */
  status: DesktopAccountStatus | null;
  bootstrapped: boolean;
  /** Why the last bootstrap failed. */
  error: DesktopAccountRuntimeError | null;
}

const UNKNOWN: DesktopAccountRuntimeState = {
  revision: 0,
  accountId: null,
  status: null,
  bootstrapped: false,
  error: null,
};

/** Writes the host's snapshots and events into the stores of the screens. */
export interface DesktopAccountProjection {
  applySnapshot(snapshot: DesktopAccountSnapshot): void;
  applyEvent(event: DesktopAccountSyncEvent): void;
}

export function requireDesktopAccountSyncBridge(): DesktopSyncFacet {
  const facet = getDesktopFacet('sync', ['getState', 'command', 'subscribe']);
  if (facet) return facet;
  throw new DesktopAccountRuntimeError(
    'BRIDGE_UNAVAILABLE',
    'Desktop account bridge is unavailable; renderer account sync cannot run on Web.',
  );
}

const invalidOutput = (message: string) =>
  new DesktopAccountRuntimeError('INVALID_OUTPUT', message, true);

const accountUnavailable = () =>
  new DesktopAccountRuntimeError('ACCOUNT_UNAVAILABLE', 'Desktop account is unavailable.');

function bootstrapFailure(error: unknown): DesktopAccountRuntimeError {
  if (error instanceof DesktopAccountRuntimeError) return error;
  return invalidOutput(
    error instanceof Error ? errorMessage(error) : 'Desktop account bootstrap failed.',
  );
}

/** The host reads arguments by their position, so missing ones are left out only at the end of the list. */
const withoutTrailingUndefined = (...args: unknown[]): unknown[] =>
  args.slice(0, args.findLastIndex((arg) => arg !== undefined) + 1);

/**
 * The window's copy of the account that the host keeps. The runtime requests a snapshot, applies
 * the events that arrived meanwhile, and then each further event in the order of the revisions:
 *
 *   stopped ──retain/start──▶ starting ──snapshot──▶ following ──last release──▶ stopped
 *                                └──failure──▶ stopped, with its error
 *
 * After a retryable failure the snapshot is requested again, with growing pauses.
 *
 * The host notices a sign-in or sign-out of this window only after a while. Until it has switched
 * to the window's account, the window shows no data from the host, and requests wait. Then the
 * window requests a new snapshot.
 */
export class DesktopAccountRuntime {
  private state = UNKNOWN;
  private readonly changed = createListeners();
  private buffered: DesktopAccountSyncEvent[] = [];
  private unsubscribe: (() => void) | null = null;
  private pendingStart: Promise<void> | null = null;
  private isBootstrapping = false;
  private consumers = 0;
  /** Counts starts and stops, so that answers from before the last one are ignored. */
  private generation = 0;
  private releaseAfterBootstrap = false;
  private failedStarts = 0;
  private nextStart: ReturnType<typeof setTimeout> | undefined;
  private sent = 0;
  /** Counts how often the account has changed, in this window or at the host. */
  private scopeVersion = 0;

  constructor(
    private readonly sync: DesktopSyncFacet,
    private readonly projection: DesktopAccountProjection,
    /** The account that is signed in in this window. */
    private readonly signedInId: () => string | undefined,
  ) {}

  getState = (): DesktopAccountRuntimeState => this.state;

  subscribeState = this.changed.subscribe;

  /** Keeps the runtime running until the returned function is called. A failure is shown in the state. */
  retain(): () => void {
    this.consumers += 1;
    this.releaseAfterBootstrap = false;
    this.start().catch(() => {});
    let isReleased = false;
    return () => {
      if (isReleased) return;
      isReleased = true;
      this.consumers -= 1;
      if (this.consumers > 0) return;
      if (this.pendingStart) this.releaseAfterBootstrap = true;
      else this.stop();
    };
  }

  start(): Promise<void> {
    const { accountId, bootstrapped } = this.state;
    if (bootstrapped && this.unsubscribe && !this.isOtherAccount(accountId))
      return Promise.resolve();
    if (this.pendingStart) return this.pendingStart;
    this.setState({ ...this.state, error: null });
    return this.attemptStart();
  }

  private attemptStart(): Promise<void> {
    clearTimeout(this.nextStart);
    const start = this.bootstrap().finally(() => {
      if (this.pendingStart === start) this.pendingStart = null;
      if (!this.releaseAfterBootstrap || this.consumers > 0) return;
      this.releaseAfterBootstrap = false;
      this.stop();
    });
    this.pendingStart = start;
    return start;
  }

  stop(): void {
    clearTimeout(this.nextStart);
    this.failedStarts = 0;
    this.generation += 1;
    this.pendingStart = null;
    this.endSubscription();
    this.isBootstrapping = false;
    this.buffered = [];
  }

  reconcile = (reason?: string) =>
    this.command('account.reconcile', withoutTrailingUndefined(reason));

  async syncVisibleSessionBody(sessionId: string): Promise<void> {
    await this.command('session.body.syncVisible', [sessionId]);
  }

  /** Sent at once, even after a sign-out. All other commands wait until the host has switched accounts. */
  clearLocalData = () => this.send('account.clearLocalData', []);

  reconnect = (reason?: string) =>
    this.command('account.reconnect', withoutTrailingUndefined(reason));

  async loadProjectSessions(projectId: string, options?: SessionPageOptions) {
    return readDesktopSessionPage(
      await this.command('session.loadProjectPage', withoutTrailingUndefined(projectId, options)),
    );
  }

  persistSession = (session: Session) => this.command('session.persist', [session]);

  async createSession(payload: SessionLaunchPayload): Promise<Session> {
    return readDesktopCreatedSession(await this.scopedCommand('session.create', [payload]));
  }

  deleteSession = (sessionId: string, mode?: NativeCleanupPolicy) =>
    this.command('session.delete', withoutTrailingUndefined(sessionId, mode));

  updateSessionUserState = (sessionId: string, patch: SessionUserStateChange) =>
    this.command('session.updateUserState', [sessionId, patch]);

  markSessionRead = (sessionId: string, lastReadAt?: string, readWatermark?: ReadWatermark) =>
    this.command(
      'session.markRead',
      withoutTrailingUndefined(sessionId, lastReadAt, readWatermark),
    );

  deleteProject = (projectId: string) => this.command('project.delete', [projectId]);

  async canonicalizeProject({ machineId, workDir }: { machineId: string; workDir: string }) {
    return readDesktopCanonicalProject(
      await this.scopedCommand('project.canonicalize', [{ machineId, workDir }]),
    );
  }

  async resolveProjectAliases() {
    return readDesktopProjectAliases(await this.scopedCommand('project.resolveAliases', []));
  }

  async observeMachine(machineId: string): Promise<boolean> {
    return !!(await this.command('machine.observe', [machineId]));
  }

  unobserveMachine = (machineId: string) => this.command('machine.unobserve', [machineId]);

  async requestMachineOperation(
    operation: string,
    machineId: string,
    params: Record<string, unknown>,
    connectTimeoutMs?: number,
    responseTimeoutMs?: number,
  ): Promise<RelayResponseFrame> {
    const connectTimeout = connectTimeoutMs ?? (responseTimeoutMs && CONNECT_TIMEOUT_MS);
    const args = withoutTrailingUndefined(machineId, params, connectTimeout, responseTimeoutMs);
    return readDesktopMachineAnswer(await this.command(operation, args));
  }

  publishMachineEvent = (machineId: string, event: RelayEventFrame) =>
    this.command('machine.publish', [machineId, event]);

  setNetworkOnline = (online: boolean) => this.command('network.setOnline', [online]);

  private async bootstrap(): Promise<void> {
    this.isBootstrapping = true;
    this.buffered = [];
    this.generation += 1;
    const generation = this.generation;
    try {
      this.unsubscribe ??= this.sync.subscribe((event) => this.receiveEvent(event));
      const snapshot = unwrapDesktopResult(await this.sync.getState(), DesktopAccountRuntimeError);
      if (generation !== this.generation) return;
      if (!isAccountSnapshot(snapshot)) {
        throw invalidOutput('Desktop account bootstrap returned an invalid projection.');
      }
      this.failedStarts = 0;
      if (!this.isOtherAccount(snapshot.accountId)) return this.applySnapshot(snapshot);
      // An event that has arrived meanwhile may show that the host now has the window's account. Then the
      // snapshot is requested again.
      const hasSwitched = this.buffered.some(({ accountId }) => !this.isOtherAccount(accountId));
      this.isBootstrapping = false;
      this.buffered = [];
      this.waitForAccount(snapshot.accountId);
      if (!hasSwitched) return;
    } catch (error) {
      if (generation !== this.generation) return;
      this.isBootstrapping = false;
      this.buffered = [];
      this.endSubscription();
      const failure = bootstrapFailure(error);
      const known = this.isOtherAccount(this.state.accountId) ? UNKNOWN : this.state;
      this.setState({ ...known, bootstrapped: false, error: failure });
      if (failure.retryable) {
        const pause = backoff(this.failedStarts++, START_RETRY);
        this.nextStart = setTimeout(() => this.attemptStart().catch(() => {}), pause);
      }
      throw failure;
    }
    await this.bootstrap();
  }

  /** Whether this is another account than the window's. Null means that nobody is signed in. */
  private isOtherAccount = (accountId: string | null): boolean =>
    accountId !== (this.signedInId() ?? null);

  /** Shows no data from the host until it has switched to the window's account. */
  private waitForAccount(hostAccountId: string | null): void {
    const { accountId, bootstrapped, error } = this.state;
    // The runtime is waiting already.
    if (accountId === hostAccountId && !bootstrapped && !error) return;
    this.scopeVersion += 1;
    this.setState({ ...UNKNOWN, accountId: hostAccountId });
  }

  private applySnapshot(snapshot: DesktopAccountSnapshot): void {
    this.projection.applySnapshot(snapshot);
    const { revision, accountId, status } = snapshot;
    if (accountId !== this.state.accountId) this.scopeVersion += 1;
    this.state = { revision, accountId, status, bootstrapped: true, error: null };
    this.isBootstrapping = false;
    const missed = this.buffered.sort((a, b) => a.revision - b.revision);
    this.buffered = [];
    for (const event of missed) this.applyEvent(event);
    this.changed.publish();
  }

  private receiveEvent(received: unknown): void {
    const event = readAccountEvent(received);
    if (!event) return;
    if (this.isBootstrapping) this.buffered.push(event);
    else this.applyEvent(event);
  }

  private applyEvent(event: DesktopAccountSyncEvent): void {
    const { revision, accountId, type, value } = event;
    if (revision <= this.state.revision) return;
    if (this.isOtherAccount(accountId)) {
      this.waitForAccount(accountId);
      return;
    }
    // The host has just switched to the window's account.
    if (!this.state.bootstrapped) {
      this.start().catch(() => {});
      return;
    }
    if (accountId !== this.state.accountId) this.scopeVersion += 1;
    this.projection.applyEvent(event);
    const status = type === 'status' ? (value as DesktopAccountStatus) : this.state.status;
    this.setState({ revision, accountId, status, bootstrapped: true, error: null });
  }

  /**
   * Resolves when the host has switched to the window's account. Returns undefined if a request
   * need not wait: the host has the account already, or the window doesn't listen to the host and
   * would never learn of the switch.
   */
  untilHostHasAccount(): Promise<void> | undefined {
    const mustWait = () => this.unsubscribe !== null && this.isOtherAccount(this.state.accountId);
    if (!mustWait()) return undefined;
    const asking = this.signedInId();
    return new Promise((resolve, reject) => {
      const end = this.subscribeState(() => {
        const isSignedIn = this.signedInId() === asking;
        if (isSignedIn && mustWait()) return;
        end();
        if (isSignedIn) resolve();
        else reject(accountUnavailable());
      });
    });
  }

  private async command(operation: string, args: unknown[]): Promise<unknown> {
    const switching = this.untilHostHasAccount();
    if (switching) await switching;
    return this.send(operation, args);
  }

  private async send(operation: string, args: unknown[]): Promise<unknown> {
    const requestId = `desktop-renderer-${Date.now()}-${++this.sent}`;
    return unwrapDesktopResult(
      await this.sync.command({ requestId, operation, args }),
      DesktopAccountRuntimeError,
    );
  }

  /** Fails if the account changes before the answer arrives, because the answer belongs to one account. */
  private async scopedCommand(operation: string, args: unknown[]): Promise<unknown> {
    const scope = () => [
      this.state.accountId,
      this.generation,
      this.scopeVersion,
      this.unsubscribe !== null,
    ];
    const scopeBefore = scope();
    if (!this.state.accountId || !this.state.bootstrapped || !this.unsubscribe) {
      throw accountUnavailable();
    }
    const value = await this.command(operation, args);
    const isCurrent = scope().every((part, index) => part === scopeBefore[index]);
    if (isCurrent) return value;
    throw new DesktopAccountRuntimeError('ACCOUNT_CHANGED', 'Desktop account changed.');
  }

  private endSubscription(): void {
    this.unsubscribe?.();
    this.unsubscribe = null;
  }

  private setState(state: DesktopAccountRuntimeState): void {
    this.state = state;
    this.changed.publish();
  }
}
