import { markListsOutdated } from '@/model/account/listAnswers';
import { publishAgentRefreshEvent, requestAgentRefresh } from '@/model/agent/agentEvents';
import { backoff } from '@/model/async/backoff';
import { boundTo } from '@/model/async/boundTo';
import { singleFlight } from '@/model/async/singleFlight';
import type { Machine } from '@/model/machine/machine';
import { publishRoomRelayEvent, publishRoomSyncRequest } from '@/model/room/roomEvents';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import { SESSION_SYNC_DATA_EPOCH } from '@/model/session/sessionSync';
import { useChatStore } from '@/model/stores/chatStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { type AppActivity, getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { getNetworkReport, type NetworkReport, subscribeNetwork } from '@/platform/network';
import { authApi } from '@/service/http/httpClient';
import { useAuthStore } from '@/service/sign-in/authStore';
import { getProfile } from '@/service/sign-in/profile';
import { subscribeDatabaseLosses } from '@/storage/database/database';
import { db } from '@/storage/database/db';
import { getSyncEngine, setSyncEngine } from '@/sync/engine/engineRegistry';
import { logFailure } from '@/sync/engine/logFailure';
import { SyncEngine } from '@/sync/engine/syncEngine';
import { createChangeHandlers } from '@/sync/lifecycle/createChangeHandlers';
import { resetPersonalCaches } from '@/sync/lifecycle/localData';
import { logConnectivity } from '@/sync/lifecycle/logConnectivity';
import { passOnStrandedWords, restoreStrandedDrafts } from '@/sync/outbound/restoreStrandedDrafts';
import { buildRelayClientUrl, buildRelayUrl } from '@/sync/relay/connection/relayUrl';
import { everyLook } from '@/sync/relay/everyLook';
import { RelayManager } from '@/sync/relay/relayManager';
import { setRelayManager } from '@/sync/relay/relayRegistry';
import type { SyncAudience } from '@/sync/syncAudience';

/** Raising either number makes every phone rebuild its personal data at its next start. */
const SYNC_CACHE_VERSION = `personal-data-epoch:${SESSION_SYNC_DATA_EPOCH}:cutover:2`;

/** How long the first pass waits for the relay. What is stored is on screen meanwhile. */
const RELAY_PATIENCE_MS = 1000;
/** Pauses between attempts while the relay refuses a valid token. */
const REFUSAL_RETRY = { baseMs: 1000, maxMs: 15_000 };
const REFUSALS_FORGOTTEN_MS = 60_000;

type RecoveryReason = 'relay-reconnect' | 'app-foreground' | 'network-restored';

const accessToken = () => useAuthStore.getState().token;

/** The same handlers, which do nothing once `isCurrent` returns false. */
const boundNotifier = <Handlers extends object>(
  handlers: Handlers,
  isCurrent: () => boolean,
): Handlers =>
  new Proxy(handlers, {
    get: (_, name) => (isCurrent() ? Reflect.get(handlers, name) : () => {}),
  });

/**
 * Runs the relay connection and the engine of one account. Both rest while the app is in the background or
 * the network is gone, and catch up afterwards. A renewed access token restarts neither: only the next
 * socket uses it. After the lifecycle has ended, none of its late results reaches the database or a screen.
 */
export class SyncLifecycle {
  private readonly relay: RelayManager;
  private readonly engine: SyncEngine;
  private readonly heldMachines = new Set<string>();
  private readonly subscriptions: (() => void)[] = [];
  private isCurrent = true;
  private networkOnline: boolean | null = null;
  private latestPass: Promise<void>;
  private mayLackDrafts = true;
  private refusals = 0;
  private lastRefusedAt = 0;
  private refusalRetry: ReturnType<typeof setTimeout> | undefined;

  constructor(
    readonly accountId: string,
    private readonly audience?: SyncAudience,
  ) {
    console.log('[useSync] initializing sync engine');
    this.relay = this.createRelay();
    this.engine = this.createEngine();
    setSyncEngine(this.engine);
    if (!accessToken()) {
      this.latestPass = this.engine.boot({ localOnly: true });
      return;
    }
    if (getAppActivity() === 'background' && !audience) this.relay.suspend();
    this.relay.connectUserEvents();
    // Reported already now: the pass begins by waiting for the relay.
    this.audience?.onFirstPass(true);
    this.latestPass = this.engine.boot({ listening: this.firstConnection() });
    void this.latestPass.then(() => this.isCurrent && this.audience?.onFirstPass(false));
    void this.latestPass.then(() => this.restoreDrafts());
    setRelayManager(this.relay);
    this.followDevice();
    this.subscriptions.push(
      everyLook(() => this.look()),
      subscribeDatabaseLosses(() => {
        this.engine.takeLoss();
        this.mayLackDrafts = true;
        this.recoverAfterRunningPass();
      }),
      // With a new token, a refused or waiting socket tries again at once. An open socket stays.
      useAuthStore.subscribe((now, before) => {
        if (now.token !== before.token) this.relay.reconnectNow('renewal');
      }),
    );
  }

  end(): void {
    this.isCurrent = false;
    this.audience?.onFirstPass(false);
    incrementRuntimeMetric('sync.lifecycle_cleanup');
    this.engine.stop();
    clearTimeout(this.refusalRetry);
    for (const unsubscribe of this.subscriptions) unsubscribe();
    setSyncEngine(null);
    setRelayManager(null);
    this.relay.disconnectAll();
  }

  private createRelay(): RelayManager {
    const relay = new RelayManager({
      buildUrl: buildRelayUrl,
      buildClientUrl: buildRelayClientUrl,
      // No token after the end: code that still holds this manager must not open a socket on it.
      getToken: () => (this.isCurrent ? accessToken() : null),
      onConnectivityEvent: (event) => logConnectivity(event, this.networkOnline),
      onAuthRequired: (refused) => void this.takeRefusal(refused),
    });
    relay.setEventHandler((_, frame) => {
      publishRoomRelayEvent(frame);
      publishAgentRefreshEvent(frame);
      this.engine.handleRelayEvent(frame);
    });
    relay.setOnReconnect(() => this.recoverAfterRunningPass());
    relay.onUserConnectionStateChange((state) => state !== 'connected' && markListsOutdated());
    return relay;
  }

  /**
   * Runs when the relay has refused a token. A call over HTTP makes the client renew an expired token, or
   * sign out. If the token is still valid, the relay is asked again: first at once, then after growing
   * pauses.
   */
  private async takeRefusal(refused: string): Promise<void> {
    if (accessToken() === refused) await getProfile().catch(() => {});
    if (!this.isCurrent) return;
    const now = performance.now();
    if (accessToken() !== refused || now - this.lastRefusedAt > REFUSALS_FORGOTTEN_MS) {
      this.refusals = 0;
    }
    this.lastRefusedAt = now;
    const pause = this.refusals === 0 ? 0 : backoff(this.refusals - 1, REFUSAL_RETRY);
    this.refusals += 1;
    clearTimeout(this.refusalRetry);
    this.refusalRetry = setTimeout(() => this.relay.reconnectNow('renewal'), pause);
  }

  private look(): void {
    this.relay.renewSubscriptions();
    this.engine.look();
    requestAgentRefresh();
  }

  private createEngine(): SyncEngine {
    const isCurrent = () => this.isCurrent;
    const isSameAccount = () => useAuthStore.getState().user?.id === this.accountId;
    const handlers = createChangeHandlers(this.accountId);
    const onMachinesChange = (machines: Machine[]) => {
      handlers.onMachinesChange(machines);
      this.holdMachines(machines.map(({ id }) => id));
    };
    return new SyncEngine(
      {
        accountId: this.accountId,
        shownProjects: useProjectsStore.getState().projects,
        store: boundTo(db, isCurrent),
        // The user's requests still leave after the end of this lifecycle, but never under another account.
        api: boundTo({ authApi }, isSameAccount).authApi,
        onChange: boundNotifier({ ...handlers, onMachinesChange }, isCurrent),
        cacheVersion: SYNC_CACHE_VERSION,
        isInFront: () => getAppActivity() !== 'background',
        onPersonalDataReset: resetPersonalCaches,
      },
      () => (isSameAccount() ? getSyncEngine() : null),
    );
  }

  private holdMachines(machineIds: string[]): void {
    for (const id of this.heldMachines) {
      if (!machineIds.includes(id) && this.heldMachines.delete(id)) this.relay.release(id);
    }
    for (const id of machineIds) {
      if (!this.heldMachines.has(id) && this.relay.acquire(id)) this.heldMachines.add(id);
    }
  }

  /**
   * The first pass waits for this promise. Otherwise nobody would report what changes between the reading
   * of a list and the first connection. The wait is short: if the relay connects later, another pass
   * follows then. The rooms are read without waiting, so they are always read again.
   */
  private firstConnection(): Promise<void> {
    return new Promise((resolve) => {
      let isAwaited = true;
      const stopWaiting = () => {
        isAwaited = false;
        clearTimeout(timer);
        resolve();
      };
      const timer = setTimeout(stopWaiting, RELAY_PATIENCE_MS);
      const unsubscribe = this.relay.onUserConnectionStateChange((state) => {
        if (state === 'connecting') return;
        if (state === 'connected') {
          unsubscribe();
          if (isAwaited) publishRoomSyncRequest('relay-reconnect');
          else this.recoverAfterRunningPass();
        }
        stopWaiting();
      });
      this.subscriptions.push(stopWaiting);
    });
  }

  private followDevice(): void {
    this.subscriptions.push(
      subscribeNetwork((report) => this.takeNetwork(report)),
      subscribeAppActivity((activity) => this.takeActivity(activity)),
    );
    getNetworkReport().then(
      (report) => this.networkOnline === null && this.takeNetwork(report),
      () => {},
    );
  }

  private takeNetwork({ isConnected }: NetworkReport): void {
    if (isConnected === null || !this.isCurrent) return;
    this.networkOnline = isConnected;
    this.relay.setNetworkOnline(isConnected);
    if (isConnected) this.recover('network-restored');
  }

  private takeActivity(activity: AppActivity): void {
    incrementRuntimeMetric(`sync.app_state.${activity}`);
    if (activity === 'active') {
      this.relay.resume();
      this.recover('app-foreground');
    } else if (activity === 'background') {
      void this.engine.flushPendingWork();
      if (!this.audience) this.relay.suspend();
    }
  }

  /** The running pass began before the relay was back and may have missed changes, so another follows. */
  private recoverAfterRunningPass(): void {
    const running = this.latestPass;
    void Promise.all([running, this.engine.passEnded()]).then(() => {
      if (running === this.latestPass) this.recover('relay-reconnect');
      else this.recoverAfterRunningPass();
    });
  }

  private recover(reason: RecoveryReason): void {
    if (this.isCurrent) this.latestPass = this.runRecovery(reason);
  }

  private readonly runRecovery = singleFlight(async (reason: RecoveryReason) => {
    publishRoomSyncRequest(reason);
    await this.engine.onReconnect({ currentSessionId: useChatStore.getState().sessionId });
    await this.restoreDrafts();
  });

  /**
   * Runs once after the start and after each loss of records. After a failure the next recovery tries
   * again.
   */
  private async restoreDrafts(): Promise<void> {
    if (!this.isCurrent || !this.mayLackDrafts) return;
    this.mayLackDrafts = false;
    try {
      await restoreStrandedDrafts(this.accountId, this.engine);
      await passOnStrandedWords(this.accountId);
    } catch (error) {
      this.mayLackDrafts = true;
      logFailure('restoring draft sessions failed', error);
    }
  }
}
