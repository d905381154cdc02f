import { onTestFinished, test } from 'vitest';
import { at } from '../e2e/app';
import { startLocalService } from '../local-service/server';
import { browserOnDisk } from './browserOnDisk';
import { countDrawnRows } from './countDrawnRows';
import { median, report } from './report';
import { threadClock } from './threadClock';

const PROJECTS = 200;
const SESSIONS = 5000;
const TURNS = 30;

declare global {
  /** When the shell gave its snapshot, and when a project was first on the screen. */
  var shownIn: { snapshot?: number; sidebar?: number };
  var tellActivity: (sessionId: string, turn: number) => void;
}

/** Runs in the page before the app does: a shell that keeps a large account. */
function playShell(account: { accountId: string; projects: number; sessions: number }): void {
  const { accountId, projects, sessions } = account;
  const at = (minutesAgo: number) => new Date(Date.now() - minutesAgo * 60_000).toISOString();
  const session = (index: number, activity: object | null = null) => ({
    ...{ id: `s${index}`, title: `Task ${index}`, userId: accountId, machineId: 'mac', activity },
    ...{ workDir: `/project${index % projects}`, agentType: 'codex', status: 'idle' },
    ...{ createdAt: at(index), updatedAt: at(index), lastActivityAt: at(index) },
  });
  const connectivity = {
    ...{ phase: 'connected', reason: 'initial_connect', retryable: true, retryAttempt: 0 },
    ...{ closeCode: null, closeReason: null, nextRetryAt: null, disconnectedAt: null },
    ...{ lastConnectedAt: 1, connectionId: 'shell' },
  };
  const snapshot = {
    revision: 1,
    accountId,
    status: { phase: 'ready', remoteResolved: true, connectivity },
    sessions: Array.from({ length: sessions }, (_, index) => session(index)),
    machines: [{ id: 'mac', name: 'Mac', online: true, role: 'owner', agentList: ['codex'] }],
    projects: [],
  };
  const answer = async (value: unknown) => ({ ok: true, value });
  const listeners = new Set<(event: object) => void>();
  let revision = 1;
  globalThis.shownIn = {};
  globalThis.tellActivity = (sessionId, turn) => {
    revision += 1;
    const run = { runId: `r${turn}`, runPhase: 'thinking', updatedAt: at(0) };
    const value = session(Number(sessionId.slice(1)), turn % 2 ? null : run);
    for (const listener of listeners) {
      listener({ revision, accountId, type: 'session-upsert', value });
    }
  };
  const look = () => {
    if (document.querySelector('[data-testid^="sidebar-project-"]')) {
      shownIn.sidebar = performance.now();
    } else requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
  Object.assign(globalThis, {
    vantorelDesktop: {
      sync: {
        getState() {
          shownIn.snapshot = performance.now();
          return answer(snapshot);
        },
        subscribe(listener: (event: object) => void) {
          listeners.add(listener);
          return () => listeners.delete(listener);
        },
        command: () => answer(null),
      },
      account: { execute: () => answer(null) },
      data: { query: () => answer([]) },
    },
  });
}

test('the desktop’s sidebar', async () => {
  const { control, url: resolvedUrl, close } = await startLocalService();
  onTestFinished(close);
  const signedIn = control.signIn();
  const { page, url } = await browserOnDisk('desktop');
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.addInitScript(countDrawnRows, ['item']);
  await page.addInitScript((documents) => Object.assign(localStorage, documents), {
    'vantorel:server': JSON.stringify({ resolvedUrl, region: 'cn', detectedAt: Date.now() }),
    vantorel_auth: JSON.stringify(signedIn),
  });
  const size = { projects: PROJECTS, sessions: SESSIONS };
  await page.addInitScript(playShell, { accountId: signedIn.user.id, ...size });
  await page.goto(`${url}/machines`);
  await at(page, 'sidebar-project-mac:/project0').click();
  await at(page, 'session-item-s0').waitFor();
  const { snapshot = 0, sidebar = 0 } = await page.evaluate(() => shownIn);
  await page.waitForTimeout(3000);

  const usedTime = await threadClock(page);
  const costs: number[] = [];
  for (let turn = 0; turn < TURNS; turn += 1) {
    const before = await usedTime();
    await page.evaluate((turn) => tellActivity('s0', turn), turn);
    await page.waitForTimeout(200);
    costs.push((await usedTime()) - before);
  }

  const drawnAgain = await at(page, 'desktop-sidebar-navigation-list').evaluate(async (list) => {
    const drawn = new Set<unknown>();
    let again = 0;
    while (list.scrollTop + list.clientHeight < list.scrollHeight - 1) {
      globalThis.drawnRows = new Set();
      list.scrollTop += 100;
      await new Promise(requestAnimationFrame);
      await new Promise(requestAnimationFrame);
      for (const row of globalThis.drawnRows) {
        if (drawn.has(row)) again += 1;
        drawn.add(row);
      }
    }
    return again;
  });

  report(`The desktop’s sidebar with ${PROJECTS} projects and ${SESSIONS} sessions`, [
    {
      what: 'From the shell’s snapshot to the first project',
      result: `${(sidebar - snapshot).toFixed(0)} ms`,
      aim: 'under 1 s',
      reached: sidebar - snapshot < 1000,
    },
    {
      what: 'An event of one session',
      result: `${median(costs).toFixed(1)} ms`,
      aim: 'under 50 ms',
      reached: median(costs) < 50,
    },
    {
      what: 'Rows drawn again while they scroll by',
      result: `${drawnAgain}`,
      aim: 'none',
      reached: drawnAgain === 0,
    },
  ]);
});
