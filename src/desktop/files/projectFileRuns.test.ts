import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import {
  machineRecord,
  machineWithProjects,
  projectRecord,
} from '@/files/testing/machineWithProjects';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import type { DesktopFilesFacet } from '@/platform/desktopHost/bridge';
import { saveDesktopFileStream } from '@/platform/desktopHost/files';
import { checkRuns, timeFor } from '@/sync/testing/checkRuns';
import { createProjectFiles } from './projectFiles';
import { buildProjectFileSidebarRows, type ProjectFileSidebarRow } from './projectFilesUi';

const RUNS = 60;
const PROJECTS = ['alpha', 'beta'];
const PATHS = ['/README.md', '/docs/README.md', '/long.md'];
const FILES = PROJECTS.flatMap((project) => PATHS.map((path) => project + path));

const FIRST_VERSION = 1000;

/**
 * Each version is shorter than the one before. If a file keeps its length, no client can notice that it changes during
 * a read. If it only grows, a copy is saved all the same, because a program may still be writing to it.
 */
const textOf = (file: string, version: number) =>
  `${file} ${version}\n`.repeat(file.endsWith('long.md') ? 20_000 - version : 1);

/** Returns the version of a text. Fails if the text is not a whole version of this file. */
function versionIn(text: string, file: string): number {
  const version = Number(text.slice(0, text.indexOf('\n')).split(' ')[1]);
  expect(text === textOf(file, version), `${file}: ${text.slice(0, 60)}`).toBe(true);
  return version;
}

const choose = <Item>(items: readonly Item[], pick: number) => items[pick % items.length] as Item;

const nextTask = () => new Promise((resolve) => setImmediate(resolve));

/** Keeps what is saved in `parts`. */
const diskOf = (parts: Buffer[]) =>
  ({
    saveDialog: async () => ({
      ok: true,
      value: { canceled: false, item: { kind: 'file', handle: 'copy', name: 'copy' } },
    }),
    async write({ dataBase64 }) {
      const part = Buffer.from(dataBase64, 'base64');
      parts.push(part);
      const size = parts.reduce((sum, { length }) => sum + length, 0);
      return { ok: true, value: { bytesWritten: part.length, size } };
    },
  }) as Partial<DesktopFilesFacet> as DesktopFilesFacet;

/** Two projects with the same file names, on a machine whose answers arrive when the test wants. */
async function startRun() {
  const { home, request, endLeases } = await machineWithProjects(
    Object.fromEntries(FILES.map((file) => [file, textOf(file, FIRST_VERSION)])),
  );
  useMachinesStore.getState().setMachines([machineRecord()]);
  useProjectsStore.getState().setProjects(PROJECTS.map(projectRecord));
  const versions = new Map(FILES.map((file) => [file, FIRST_VERSION]));
  let newest = FIRST_VERSION;
  let running = 0;
  let losesAnswers = false;
  const held: (() => void)[] = [];
  let parts: Buffer[] = [];
  let isSaving = false;
  /** The finished copies, each with the file whose header was shown, and its version at the press. */
  const copies: { text: string; file: string; version: number }[] = [];
  /** The version that the open file had when the person pressed it. */
  const opened = { request: 0, version: 0 };

  const files = createProjectFiles({
    async request(...asked) {
      running += 1;
      const answer = await request(...asked);
      await new Promise<void>((resolve) => held.push(resolve));
      running -= 1;
      if (losesAnswers) throw new Error('timeout');
      return answer;
    },
    accountId: () => 'me',
    subscribeAccount: () => () => {},
    saveStream: (name, read, options) => saveDesktopFileStream(name, read, options, diskOf(parts)),
    addressOf: () => 'blob:1',
    revoke() {},
    focus() {},
  });
  files.start();
  const preview = () => files.getState().preview;
  const nameOf = ({ projectId, file }: NonNullable<ReturnType<typeof preview>>) =>
    projectId + file.path;
  const rows = () =>
    PROJECTS.flatMap((project) =>
      buildProjectFileSidebarRows(project, files.getState().branches[project]),
    );

  function press(row: ProjectFileSidebarRow): void {
    const target = { projectId: row.projectId, machineId: 'm' };
    if (row.kind === 'toggle') files.toggleFiles(target);
    else if (row.kind === 'more') files.loadMore(target, row.path);
    else if (row.kind === 'status') row.retryable && files.retry(target, row.target);
    else if (row.entry.kind === 'directory') files.toggleDirectory(target, row.entry.path);
    else void files.openFile(target, row.entry);
  }

  function write(file: string): void {
    const draft = join(home, 'draft');
    versions.set(file, ++newest);
    writeFileSync(draft, textOf(file, newest));
    renameSync(draft, join(home, file));
  }

  function endRun(): void {
    const { upsertSession, updateSessionActivity } = useSessionsStore.getState();
    upsertSession({ id: 's', machineId: 'm' });
    updateSessionActivity('s', { runId: 'run', runPhase: 'thinking' });
    updateSessionActivity('s', null);
  }

  /** Lets all answers arrive, until nothing is requested any more. */
  async function settle(): Promise<void> {
    await vi.waitFor(
      async () => {
        for (const release of held.splice(0)) release();
        await nextTask();
        expect([running, isSaving, preview()?.loading ?? false]).toEqual([0, false, false]);
      },
      { interval: 1, timeout: 10_000 },
    );
  }

  const steps = {
    press: (pick: number) => press(choose(rows(), pick)),
    refresh: (pick: number) => files.refresh({ projectId: choose(PROJECTS, pick), machineId: 'm' }),
    retry: () => files.retryPreview(),
    close: () => files.closePreview(),
    async download(): Promise<void> {
      const shown = preview();
      if (!shown || isSaving) return;
      isSaving = true;
      parts = [];
      const file = nameOf(shown);
      const version = versions.get(file) ?? 0;
      const copy = await files.downloadPreview().catch(() => null);
      if (copy) copies.push({ text: Buffer.concat(parts).toString(), file, version });
      isSaving = false;
    },
    agentWrites(pick: number): void {
      const shown = preview();
      const file = shown && pick % 4 ? nameOf(shown) : choose(FILES, pick);
      write(file);
    },
    agentDeletes(pick: number): void {
      const file = choose(FILES, pick);
      versions.delete(file);
      rmSync(join(home, file), { force: true });
    },
    runEnds: endRun,
    leasesEnd: endLeases,
    connection(pick: number): void {
      losesAnswers = pick % 3 === 0;
    },
    machine: (pick: number) =>
      useMachinesStore.getState().setMachines([machineRecord({ online: pick % 3 > 0 })]),
    answer: (pick: number) => held.splice(pick % Math.max(1, held.length), 1)[0]?.(),
    wait: settle,
  };

  for (const projectId of PROJECTS) {
    files.toggleFiles({ projectId, machineId: 'm' });
    await settle();
    files.toggleDirectory({ projectId, machineId: 'm' }, '/docs');
  }

  return {
    steps,

    /** What is shown or saved belongs to the file that the header names, and is not older than the press. */
    check(): void {
      for (const { text, file, version } of copies.splice(0)) {
        expect(versionIn(text, file)).toBeGreaterThanOrEqual(version);
      }
      const shown = preview();
      if (!shown) return;
      const file = nameOf(shown);
      if (shown.requestId !== opened.request) {
        Object.assign(opened, { request: shown.requestId, version: versions.get(file) ?? 0 });
      }
      if (shown.content === null) return;
      if (shown.error) expect(shown.content).toContain(`${file} `);
      else {
        const version = versionIn(shown.content, file);
        if (!shown.loading) expect(version).toBeGreaterThanOrEqual(opened.version);
      }
    },

    /** After any pause, a press on a file shows its newest version. */
    async checkAtRest(): Promise<void> {
      losesAnswers = false;
      useMachinesStore.getState().setMachines([machineRecord()]);
      await settle();
      this.check();
      const before = preview();
      if (before) {
        write(nameOf(before));
        endRun();
        await settle();
        const { content, error } = preview() ?? before;
        if (!error) expect(versionIn(content ?? '', nameOf(before))).toBe(newest);
      }
      endLeases();
      for (const row of rows()) {
        if (row.kind !== 'entry' || row.entry.kind !== 'file') continue;
        const file = row.projectId + row.entry.path;
        write(file);
        press(row);
        await settle();
        expect(versionIn(preview()?.content ?? '', file)).toBe(versions.get(file));
      }
      files.stop();
    },
  };
}

test(
  'what is shown and saved is the newest version of the file that the header names, whatever agents, pauses and slow answers do',
  async () => {
    const names = Object.keys((await startRun()).steps) as (keyof Awaited<
      ReturnType<typeof startRun>
    >['steps'])[];
    const step = fc.tuple(
      fc.oneof(
        { weight: 2, arbitrary: fc.constantFrom(...names) },
        { weight: 1, arbitrary: fc.constantFrom('press', 'agentWrites', 'wait', 'download') },
      ),
      fc.nat(1000),
    );
    const runs = fc.asyncProperty(
      fc.array(step, { minLength: 20, maxLength: 100 }),
      async (steps) => {
        const run = await startRun();
        for (const [name, pick] of steps) {
          const done = run.steps[name](pick);
          if (name === 'wait') await done;
          run.check();
          await nextTask();
          run.check();
        }
        await run.checkAtRest();
      },
    );
    await checkRuns(runs, RUNS);
  },
  timeFor(RUNS),
);
