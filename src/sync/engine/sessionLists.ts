import { type CurrentOnly, currentOnly } from '@/model/async/currentOnly';
import { singleFlight } from '@/model/async/singleFlight';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { listedCount, type ReadList, readList } from '@/model/read/answers';
import { flag } from '@/model/read/fields';
import { readSessionReport } from '@/model/read/readSession';
import { DEFAULT_SESSIONS_PAGE_SIZE, type SessionReport } from '@/model/session/session';
import { toMs } from '@/model/text/time';
import { watchForLoss } from '@/storage/database/database';
import { logFailure } from '@/sync/engine/logFailure';
import type { SessionDeletions } from '@/sync/engine/sessionDeletions';
import type { SessionRecords } from '@/sync/engine/sessionRecords';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';

const BACKFILL_PAGE_SIZE = 100;
const MISSING_PAGE_SIZE = 10;
/** A request is given up earlier than this. So no answer is older when it is stored. */
const OLDEST_ANSWER_MS = 60_000;

export interface SessionPageResult {
  loaded: number;
  hasMore: boolean;
  /** Pass this as `before` to get the next page, which may repeat the end of this one. Epoch milliseconds. */
  nextBefore: number | null;
}

export interface SessionPageOptions {
  limit?: number;
  /** Only sessions whose last activity was before this time. Epoch milliseconds. */
  before?: number;
}

type Page = ReadList<SessionReport>;

/**
 * Reads the service's lists of sessions and stores them. There are two: the list of changes, and the list of
 * all sessions, which is read only once (the backfill). For each list, a cursor is stored that tells how far
 * it was read.
 *
 * An unreadable record in a page is a gap. The stored cursor stays before that page, so that the next start
 * reads the page again. Until then, reading goes on with a cursor in memory (`changesPastGap`,
 * `backfillPastGap`).
 */
export class SessionLists {
  private readonly projectLoads = new Map<string, CurrentOnly>();
  private readonly backfillPage = currentOnly();
  private changesPastGap: number | null = null;
  private backfillPastGap: number | 'complete' | null = null;

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'api'>,
    private readonly records: SessionRecords,
    private readonly deletions: SessionDeletions,
    /** Reads the service's list of machines. Returns false without an answer. */
    private readonly readMachines: () => Promise<boolean>,
  ) {}

  /**
   * Reads the changes since the last pass, and then the sessions with the newest activity. Returns false if
   * the pass has to be repeated: a request got no answer, or a page has an unreadable record for the first
   * time. Throws only if the database fails.
   */
  async catchUp(cursor: number, { changesOnly }: { changesOnly: boolean }): Promise<boolean> {
    const isIntact = watchForLoss();
    const hadGap = this.changesPastGap !== null;
    if (!changesOnly) this.changesPastGap = null;
    if (cursor > 0) {
      const isAnswered = await this.syncSessionDeltas(this.changesPastGap ?? cursor, isIntact);
      const gotChanges = isAnswered && (hadGap || this.changesPastGap === null);
      if (changesOnly) return gotChanges;
      return (await this.backfillRecentSessions(DEFAULT_SESSIONS_PAGE_SIZE)) && gotChanges;
    }
    const page = await this.fetchList(`/sessions?limit=${DEFAULT_SESSIONS_PAGE_SIZE}`);
    if (!page) return false;
    await this.startCursor(page, isIntact);
    await this.applyAndPublish(page);
    return true;
  }

  /** Reads the newest sessions. Called when an event names a session that is not stored. */
  readonly backfillMissingSessions = singleFlight(async () => {
    await this.backfillRecentSessions(MISSING_PAGE_SIZE).catch(() => {});
  });

  /** Reads all sessions once, page by page. After a failure or a restart, continues with the next page. */
  readonly backfillAllSessionMetadata = singleFlight(async (): Promise<void> => {
    // Between two pages, other work gets a turn.
    while (await this.backfillNextPage()) await new Promise((resume) => setTimeout(resume));
  });

  /**
   * Reads all sessions again. Called for a new machine, whose old sessions are not in the list of changes.
   */
  async restartBackfill(): Promise<void> {
    const { store } = this.options;
    this.backfillPage.cancel();
    await Promise.all([store.setSessionBackfillCursor(0), store.setSessionBackfillComplete(false)]);
    // A page may have been requested during these writes, with the old cursor.
    this.backfillPage.cancel();
    this.backfillPastGap = null;
  }

  /** If a newer call for the same project was made meanwhile, the answer is ignored. */
  async loadProjectSessions(
    projectId: string,
    { limit = BACKFILL_PAGE_SIZE, before }: SessionPageOptions,
    onAccessLost: () => Promise<void>,
  ): Promise<SessionPageResult> {
    const loads = this.projectLoads.get(projectId) ?? currentOnly();
    this.projectLoads.set(projectId, loads);
    const isCurrent = loads.begin();
    try {
      const answer = await this.options.api<{ sessions?: unknown; hasMore?: unknown }>(
        `/projects/${encodeURIComponent(projectId)}/sessions${pageQuery(limit, before)}`,
      );
      if (!isCurrent()) return { loaded: 0, hasMore: true, nextBefore: null };
      const page = readPage({ sessions: answer?.sessions ?? [] });
      await this.applyAndPublish(page);
      const result = pageResult(page, limit, before);
      return { ...result, hasMore: flag(answer?.hasMore) ?? result.hasMore };
    } catch (error) {
      const isRefused = [401, 403, 404].includes(apiErrorStatus(error) ?? 0);
      if (isRefused && isCurrent()) await onAccessLost().catch(() => {});
      throw error;
    } finally {
      if (isCurrent()) this.projectLoads.delete(projectId);
    }
  }

  /**
   * Called when the database has lost rows. Drops the cursors in memory, since rows before them may be lost.
   */
  forgetPositions(): void {
    this.backfillPage.cancel();
    this.changesPastGap = null;
    this.backfillPastGap = null;
  }

  forgetProjectLoads(): void {
    for (const loads of this.projectLoads.values()) loads.cancel();
    this.projectLoads.clear();
  }

  /** Reads the list of changes. While a page is being stored, the next one is already requested. */
  private async syncSessionDeltas(from: number, isIntact: () => boolean): Promise<boolean> {
    const fetchAfter = (cursor: number) =>
      this.fetchList(`/sessions?updatedAfter=${cursor}&limit=${DEFAULT_SESSIONS_PAGE_SIZE}`);
    let cursor = from;
    const changed: string[] = [];
    let page = await fetchAfter(cursor);
    try {
      while (page?.length) {
        const newest = Math.max(cursor, newestUpdate(page));
        const hasMore = listedCount(page) >= DEFAULT_SESSIONS_PAGE_SIZE && newest > cursor;
        // More changes of the page's last millisecond may follow on the next page, so that millisecond is
        // read again.
        cursor = hasMore && newest - 1 > cursor ? newest - 1 : newest;
        const next = hasMore ? fetchAfter(cursor) : null;
        changed.push(...(await this.apply(page)));
        if (this.changesPastGap !== null || hasGap(page)) this.changesPastGap = cursor;
        else await this.options.store.setSessionSyncCursor(cursor, isIntact);
        if (!next) break;
        page = await next;
      }
      return page !== null;
    } finally {
      await this.records.announceList(changed);
    }
  }

  private async backfillRecentSessions(limit: number): Promise<boolean> {
    const page = await this.fetchList(`/sessions?limit=${limit}`);
    if (page) await this.applyAndPublish(page);
    return page !== null;
  }

  /** Returns false if nothing is left to read, or if `catchUp` has not stored its first page yet. */
  private async backfillNextPage(): Promise<boolean> {
    const { store } = this.options;
    const isCurrent = this.backfillPage.begin();
    const isIntact = watchForLoss();
    const pastGap = this.backfillPastGap;
    if (pastGap === 'complete' || (await store.getSessionBackfillComplete())) return false;
    if ((await store.getSessionSyncCursor()) === 0) return false;
    const before = pastGap ?? (await store.getSessionBackfillCursor());
    const page = await this.requestList(`/sessions${pageQuery(BACKFILL_PAGE_SIZE, before)}`);
    await this.applyAndPublish(page);
    // If a machine was not in the account when the page was read, the page lacks the machine's sessions.
    // Reading the machines now makes sure that this is noticed. When the machine returns, it counts as new,
    // and all sessions are read again.
    if (!(await this.readMachines())) throw new Error('no list of machines');
    if (!isCurrent()) return true;
    const { hasMore, nextBefore } = pageResult(page, BACKFILL_PAGE_SIZE, before);
    const next = hasMore && nextBefore && nextBefore !== before ? nextBefore : 'complete';
    if (pastGap !== null || hasGap(page)) this.backfillPastGap = next;
    else if (next === 'complete') await store.setSessionBackfillComplete(true, isIntact);
    else await store.setSessionBackfillCursor(next, isIntact);
    return true;
  }

  private async applyAndPublish(page: readonly SessionReport[]): Promise<void> {
    await this.records.announceList(await this.apply(page));
  }

  private async apply(page: readonly SessionReport[]): Promise<string[]> {
    await this.deletions.confirmListed(page.filter(({ deletedAt }) => deletedAt));
    return this.records.mergeList(page.filter(({ deletedAt }) => !deletedAt));
  }

  private async requestList(path: string): Promise<Page> {
    return readPage(await this.options.api(path));
  }

  /** Returns null after a failure. */
  private fetchList(path: string): Promise<Page | null> {
    return this.requestList(path).catch((error) => {
      logFailure(`GET ${path} failed`, error);
      return null;
    });
  }

  /**
   * Stores the first cursor for the list of changes, after the first page of sessions. It is earlier than the page's
   * newest change, because a slower answer may still bring a session that was deleted before this page was read. The
   * list of changes then has the deletion. If a session with an older change is already stored, for example from an
   * event, its time is used. For an account without sessions the cursor is 1.
   */
  private async startCursor(
    page: readonly SessionReport[],
    isIntact: () => boolean,
  ): Promise<void> {
    const { store } = this.options;
    const oldestStored = toMs(await store.getOldestSessionUpdate()) || Number.POSITIVE_INFINITY;
    const cursor = Math.min(newestUpdate(page) - OLDEST_ANSWER_MS, oldestStored);
    await store.setSessionSyncCursor(Math.max(cursor, 1), isIntact);
  }
}

const readPage = (answer: unknown): Page => readList(answer, 'sessions', readSessionReport);

/** Whether a session of the page can't be stored: it is unreadable, or has no machine or no user. */
const hasGap = (page: Page): boolean =>
  !!page.dropped ||
  page.some((report) => !report.deletedAt && !(report.machineId && report.userId));

const pageQuery = (limit: number, before?: number): string =>
  `?limit=${limit}${before ? `&before=${before}` : ''}`;

const newestUpdate = (sessions: readonly Pick<SessionReport, 'updatedAt'>[]): number =>
  sessions.reduce((newest, { updatedAt }) => Math.max(newest, toMs(updatedAt)), 0);

/**
 * More sessions with the page's oldest time may follow on the next page. So the next page begins with that
 * time again, unless this page has begun with the same time.
 */
function pageResult(page: Page, limit: number, before?: number): SessionPageResult {
  const times = page.map(({ lastActivityAt }) => toMs(lastActivityAt)).filter((time) => time > 0);
  const oldest = Math.min(...times);
  const isAskedAgain = !before || oldest + 1 < before;
  return {
    loaded: page.length,
    hasMore: listedCount(page) >= limit,
    nextBefore: times.length > 0 ? oldest + Number(isAskedAgain) : null,
  };
}
