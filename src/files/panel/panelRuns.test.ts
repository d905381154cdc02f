import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { i18n } from '@/i18n/setup';
import { delay } from '@/model/async/delay';
import { sha256Hex } from '@/platform/crypto';
import { fileDraftsOf } from '@/storage/documents/fileDrafts';
import type { MachineAccess, MachineSend } from '@/sync/account/machineAccess';
import type { AccountMachineRequestMethod } from '@/sync/account/machineRequestMethods';
import { seed } from '@/sync/testing/seed';
import { createFilePanel, type FilePanelModel } from './filePanelModel';

const HOME = '/home/x';
/** The folders of the conversations beside which the panel is opened. */
const WORK_DIRS = ['~/alpha', '~/beta', `${HOME}/beta`, '~'];
const PATHS = ['alpha/README.md', 'alpha/big.md', 'beta/README.md', 'beta/big.md'].map(
  (path) => `${HOME}/${path}`,
);
const PADDING = 'x'.repeat(1024 * 1024);

/** All texts begin with the path of their file, so that a text in the wrong place is found. */
const textOf = (path: string, by: string) =>
  `${path} by ${by}${path.endsWith('big.md') ? PADDING : ''}`;

const choose = <Item>(items: readonly Item[], pick: number) => items[pick % items.length] as Item;

const nextTask = () => new Promise((resolve) => setImmediate(resolve));

/** A machine that does at once what it is asked to do. Its answers arrive when the test wants. */
function slowMachine() {
  const files = new Map(PATHS.map((path) => [path, textOf(path, 'nobody')]));
  const held: (() => void)[] = [];

  function list(asked: string) {
    const path = asked.replace(/^~/, HOME);
    const names = PATHS.filter((file) => file.startsWith(`${path}/`)).map(
      (file) => file.slice(path.length + 1).split('/')[0] ?? '',
    );
    return {
      path,
      entries: [...new Set(names)].map((name) => ({
        name,
        path: `${path}/${name}`,
        isDir: !name.endsWith('.md'),
      })),
    };
  }

  function answer(method: string, params: Record<string, unknown>) {
    const path = String(params.path);
    if (method === 'fs.ls') return list(path);
    if (method === 'fs.write') files.set(path, String(params.content));
    const content = files.get(path) ?? '';
    if (params.encoding === 'auto') return { content };
    const bytes = Buffer.from(content);
    const part = bytes.subarray(Number(params.offset)).subarray(0, Number(params.length));
    return { data: part.toString('base64'), length: part.length, totalSize: bytes.length };
  }

  const send: MachineSend<AccountMachineRequestMethod> = async ({ method, params = {} }) => {
    const payload = answer(method, params);
    await new Promise<void>((resolve) => held.push(resolve));
    return { type: 'res', id: '', ok: true, payload };
  };
  const access: MachineAccess = { send, change: (request) => request(send) };

  return {
    files,
    access,
    /** Lets one of the answers arrive. */
    release: (pick: number) => held.splice(pick % Math.max(1, held.length), 1)[0]?.(),
    /** Lets all answers arrive until `work` is done, the newest first. */
    async during(work: Promise<unknown>): Promise<void> {
      let isDone = false;
      void work.finally(() => {
        isDone = true;
      });
      while (!isDone) {
        await nextTask();
        for (const release of held.splice(0).reverse()) release();
      }
    },
  };
}

function startRun(accountId: string) {
  const machine = slowMachine();
  let panel!: FilePanelModel;
  /** The file that is being downloaded. */
  let downloading = '';
  const copies: { of: string; text: string }[] = [];
  let count = 0;
  const draftOf = fileDraftsOf(accountId, 'm');

  function open(pick: number): void {
    const inputs = {
      ...machine.access,
      workDir: choose(WORK_DIRS, pick),
      draftOf,
      findFile: async ([path = '']: readonly string[]) => path,
      onInsertRef() {},
    };
    panel = createFilePanel(
      () => inputs,
      {
        t: i18n.t,
        alert: (_title, _message, buttons) => buttons?.[++count % buttons.length]?.onPress?.(),
        confirm: async () => ++count % 2 > 0,
        prompt: async () => null,
        async save(_name, bytes) {
          copies.push({ of: downloading, text: Buffer.from(bytes).toString() });
          return 'downloads';
        },
      },
      true,
    );
    panel.start();
    void panel.showWorkDir();
  }
  open(0);

  return {
    steps: {
      open,
      press(pick: number): void {
        const { rows } = panel.list.getState();
        const row = rows[pick % rows.length];
        if (!row || panel.preview.getState().file) return;
        void panel.press(row.entry);
      },
      edit: () => void (panel.editor.getState().text === null && panel.toggleEditing()),
      type(): void {
        const { file, text } = panel.editor.getState();
        if (!file || text === null) return;
        panel.editor.change(textOf(file.path, `me ${++count}`));
      },
      save: () => void panel.editor.save(),
      leave: () => void panel.closeFile(),
      download(): void {
        const { file } = panel.preview.getState();
        if (!file || downloading) return;
        downloading = file.path;
        void panel.downloads.downloadOpenFile(file).finally(() => {
          downloading = '';
        });
      },
      refresh: () => void panel.preview.refresh(),
      agentWrites(pick: number): void {
        const path = choose(PATHS, pick);
        machine.files.set(path, textOf(path, `the agent ${++count}`));
      },
      runEnds: () => void panel.update(),
      answer: machine.release,
      wait: () => machine.during(delay(2)),
      waitAgain: () => machine.during(delay(2)),
    },

    /** What is shown, edited, saved and downloaded belongs to the file that the header names. */
    check(): void {
      const { file, content } = panel.preview.getState();
      const { text } = panel.editor.getState();
      if (file) {
        expect(content ?? file.path).toContain(file.path);
        expect(text ?? file.path).toContain(file.path);
      }
      for (const [path, stored] of machine.files) expect(stored).toContain(path);
      for (const { of, text } of copies.splice(0)) expect(text).toContain(of);
    },

    /** After a run, the newest version is shown, or a line says otherwise. */
    async checkAtRest(): Promise<void> {
      await machine.during(panel.update());
      const { file, content, doubt } = panel.preview.getState();
      if (!file) return;
      const stored = machine.files.get(file.path) ?? '';
      if (!doubt) expect(content?.slice(0, 60)).toBe(stored.slice(0, 60));
      const { text } = panel.editor.getState();
      const draft = draftOf(file.path).get();
      expect(draft?.text ?? text).toBe(text);
      if (!draft || doubt) return;
      const isOutdated = draft.origin !== (await sha256Hex(stored));
      await vi.waitFor(() => expect(panel.editor.getState().isOutdated).toBe(isOutdated));
    },
  };
}

test('the drawer shows, edits and saves the file that its header names, whatever agents and slow answers do', async () => {
  await i18n.changeLanguage('en');
  const names = Object.keys(startRun('names').steps) as (keyof ReturnType<
    typeof startRun
  >['steps'])[];
  let runs = 0;
  await fc.assert(
    fc.asyncProperty(
      fc.array(fc.tuple(fc.constantFrom(...names), fc.nat(1000)), { minLength: 10, maxLength: 60 }),
      async (steps) => {
        const run = startRun(`run ${++runs}`);
        for (const [name, pick] of steps) {
          await run.steps[name](pick);
          await nextTask();
          run.check();
        }
        await run.checkAtRest();
      },
    ),
    { seed, numRuns: Number(process.env.RUNS ?? 200), endOnFailure: !process.env.SHRINK },
  );
}, 120_000);
