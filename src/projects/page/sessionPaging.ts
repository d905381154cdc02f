import { createStore } from 'zustand/vanilla';
import type { ListAnswer } from '@/model/account/listAnswers';
import { currentOnly } from '@/model/async/currentOnly';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { readable } from '@/model/screen/screenModel';
import { isRecord } from '@/model/value/isRecord';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import type { AppConnectivityStatus } from '@/sync/relay/status/connectivity';

export type ProjectSessionPageFailure = 'forbidden' | 'offline' | 'error';

/** What a project's page shows. "gone": the service has no such project. */
export type ProjectSessionPageSurfaceState =
  ProjectSessionPageFailure | 'pending' | 'empty' | 'ready' | 'gone';

interface PagingState {
  pageLoading: boolean;
  /**
   * Whether the sessions were requested. Also true without a project id, because nothing is requested then.
   */
  remoteAttempted: boolean;
  /**
   * Whether the service has reported sessions. The list shows each of them only when its conversation is
   * loaded.
   */
  hasFound: boolean;
  failure: ProjectSessionPageFailure | null;
}

const PAGE_SIZE = 100;
/** The end counts as reached when at most this share of the visible height remains below. */
export const END_THRESHOLD = 0.4;
/** A mouse wheel reports no drag, so a scroll after a pause of this length counts as a new gesture. */
const GESTURE_REST_MS = 500;

const FORBIDDEN = ['AUTH_REQUIRED', 'FORBIDDEN', 'NOT_FOUND', 'PROJECT_UNAVAILABLE'];
const OFFLINE = ['OFFLINE', 'MACHINE_OFFLINE', 'NETWORK_UNAVAILABLE'];

/** The service reports a failure by HTTP status, the desktop's bridge by a code. */
export function classifyProjectSessionPageFailure(
  error: unknown,
  connectivity: AppConnectivityStatus,
): ProjectSessionPageFailure {
  const code = isRecord(error) && typeof error.code === 'string' ? error.code : '';
  if ([401, 403, 404].includes(apiErrorStatus(error) ?? 0)) return 'forbidden';
  if (FORBIDDEN.includes(code)) return 'forbidden';
  if (OFFLINE.includes(code)) return 'offline';
  return connectivity === 'disconnected' ? 'offline' : 'error';
}

const WITHOUT_PROJECT = {
  awaited: 'pending',
  failed: 'error',
  refused: 'forbidden',
  answered: 'gone',
} as const;

export function resolveProjectSessionPageSurfaceState(
  page: PagingState & {
    projectAvailable: boolean;
    sessionCount: number;
    localIndexLoading: boolean;
    /** Whether the service has answered the requests for the lists that would contain the project. */
    answer: ListAnswer;
  },
): ProjectSessionPageSurfaceState {
  if (page.failure) return page.failure;
  if (page.sessionCount > 0) return 'ready';
  if (page.localIndexLoading) return 'pending';
  if (!page.projectAvailable) {
    return WITHOUT_PROJECT[page.answer];
  }
  return page.pageLoading || page.hasFound || !page.remoteAttempted ? 'pending' : 'empty';
}

interface Dependencies {
  load: typeof accountRuntime.loadProjectSessions;
  connectivity(): AppConnectivityStatus;
}

export type SessionPaging = ReturnType<typeof createSessionPaging>;

/**
 * Loads the newest sessions of a project, and one older page for each scroll gesture that reaches the
 * end. The loaded sessions go to the sessions store. Without a project id, nothing is requested.
 */
export function createSessionPaging(projectId: string, { load, connectivity }: Dependencies) {
  const store = createStore<PagingState>(() => ({
    pageLoading: false,
    remoteAttempted: !projectId,
    hasFound: false,
    failure: null,
  }));
  const loads = currentOnly();
  /** What to request next. Null if there are no older sessions, and while the page is closed. */
  let next: { before?: number } | null = null;
  let gestureMayLoad = false;
  let lastScrollAt = Number.NEGATIVE_INFINITY;

  async function loadPage(): Promise<void> {
    if (!projectId || !next || store.getState().pageLoading) return;
    const isCurrent = loads.begin();
    const connectivityThen = connectivity();
    store.setState({ pageLoading: true, remoteAttempted: true, failure: null });
    try {
      const { loaded, hasMore, nextBefore } = await load(projectId, { limit: PAGE_SIZE, ...next });
      if (!isCurrent()) return;
      next = hasMore ? { before: nextBefore ?? undefined } : null;
      store.setState(({ hasFound }) => ({ pageLoading: false, hasFound: hasFound || loaded > 0 }));
    } catch (error) {
      if (!isCurrent()) return;
      const failure = classifyProjectSessionPageFailure(error, connectivityThen);
      store.setState({ pageLoading: false, failure });
    }
  }

  function beginGesture(): void {
    gestureMayLoad = true;
  }

  function reachEnd(): void {
    if (!gestureMayLoad) return;
    gestureMayLoad = false;
    void loadPage();
  }

  return {
    ...readable(store),
    start(): void {
      next = {};
      void loadPage();
    },
    stop(): void {
      loads.cancel();
      next = null;
      store.setState({ pageLoading: false });
    },
    /**
     * Loads a failed page again when the connection is back. The person can't always do this by scrolling,
     * because the list may fit the screen.
     */
    recover(): void {
      const { failure } = store.getState();
      if (failure && failure !== 'forbidden') void loadPage();
    },

    retry: (): void => void loadPage(),

    beginGesture,
    reachEnd,
    /** `remaining`: the height below the visible part, as a multiple of the visible height. */
    scroll(remaining: number): void {
      if (performance.now() - lastScrollAt > GESTURE_REST_MS) beginGesture();
      lastScrollAt = performance.now();
      if (remaining <= END_THRESHOLD) reachEnd();
    },
  };
}
