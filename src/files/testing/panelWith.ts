/*
 * Opens a file panel on a signed-in test world and returns it with the means to steer and observe
 * it. Requests go to the machine through a wrapper that can hold back answers, dialogs are mocks,
 * and saved files are collected in a map. The panel shows its folder before the test begins, and
 * the requests for that are cleared.
 */
import { existsSync } from 'node:fs';
import { vi } from 'vitest';
import { createFilePanel, type FilePanelInputs } from '@/files/panel/filePanelModel';
import { machineWithFiles } from '@/files/testing/machineWithFiles';
import { i18n } from '@/i18n/setup';
import type { Dialogs } from '@/platform/dialogs/types';
import { fileDraftsOf } from '@/storage/documents/fileDrafts';
import type { MachineAccess, MachineSend } from '@/sync/account/machineAccess';

/**
 * An open panel that shows the home folder of a machine, with these files. The test answers its dialogs
 * through `choices`, `prompt` and `confirm`.
 */
export async function panelWith(
  files: Parameters<typeof machineWithFiles>[0],
  given: Partial<FilePanelInputs> = {},
) {
  const world = await machineWithFiles(files);
  const holds: Promise<void>[] = [];
  const holding =
    <Method extends string>(send: MachineSend<Method>): MachineSend<Method> =>
    async (...request) => {
      // Taken before sending, so a hold belongs to the next request that starts, whichever answer
      // comes first.
      const hold = holds.shift();
      const answer = await send(...request);
      // By now the machine has carried out the request; only its answer is delayed.
      await hold;
      return answer;
    };
  const { machine } = world;
  const access: MachineAccess = {
    send: holding(machine.send),
    // Requests made within a change use the same queue of holds.
    change: (request, proof) => machine.change((send) => request(holding(send)), proof),
  };
  const draftOf = fileDraftsOf('u', world.service.folder);
  // Takes the first path that exists on disk, or simply the first one if none does.
  const findFile = async (paths: readonly string[]) => paths.find(existsSync) ?? paths[0] ?? '';
  // `given` comes last, so a test can override each input.
  const inputs = { ...access, workDir: '', draftOf, onInsertRef: vi.fn(), findFile, ...given };
  /** The button to press in each alert. */
  const choices: string[] = [];
  const alert = vi.fn<Dialogs['alert']>((_title, _message, buttons) => {
    // Each alert uses up one choice, in order. If no button has that text, none is pressed.
    const choice = choices.shift();
    buttons?.find(({ text }) => text === choice)?.onPress?.();
  });
  const saved = new Map<string, Buffer>();
  const save = vi.fn(async (name: string, bytes: Uint8Array): Promise<'downloads' | 'share'> => {
    // Stores a copy, so later changes to the bytes do not affect what the test compares.
    saved.set(name, Buffer.from(bytes));
    return 'downloads';
  });
  // Unless a test sets other answers, prompts are cancelled and confirmations declined.
  const prompt = vi.fn(async (): Promise<string | null> => null);
  const confirm = vi.fn(async () => false);
  // Choices are matched by button text, so the language must be fixed.
  await i18n.changeLanguage('en');
  const device = { t: i18n.t, alert, confirm, prompt, save };
  const open = (mayChange = true) => createFilePanel(() => inputs, device, mayChange);
  const panel = open();
  await panel.showWorkDir();
  world.control.clearRequests();

  const rows = () => panel.list.getState().rows;
  function entry(name: string) {
    const row = rows().find((row) => row.entry.name === name);
    if (!row) throw new Error(`${name} is not listed`);
    return row.entry;
  }
  return {
    ...world,
    panel,
    /** Creates another panel, as when the person closes the panel and opens it again. */
    open,
    inputs,
    choices,
    alert,
    prompt,
    confirm,
    save,
    saved,
    entry,
    home: panel.list.getState().path,
    // Indents by one space per level: "a.md" at depth 2 becomes "  a.md".
    names: () => rows().map(({ entry, depth }) => ' '.repeat(depth) + entry.name),
    press: (name: string) => panel.press(entry(name)),
    shown: panel.preview.getState,
    notice: () => panel.getState().notice?.message,
    asked: (name = 'fs.*') => world.control.requests(name).map((request) => request.name),
    /** Delays the next answer until the returned function is called. */
    holdNextAnswer() {
      let release = () => {};
      // The promise runs its callback at once, so `release` is already the real function when it
      // is returned.
      holds.push(new Promise((resolve) => (release = resolve)));
      return release;
    },
  };
}
