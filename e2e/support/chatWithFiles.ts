import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import type { Control } from '../../local-service/control';
import { HOME } from '../../local-service/server';
import { at } from './app';
import { transcript } from './conversation';
import type { Stage } from './stage';

interface Project {
  files?: Record<string, string | Uint8Array>;
  /** The agent's answer. Without it, the session is empty. */
  reply?: string;
}

/** Adds the session "sess_files", in a project folder with these files. */
export async function addChatWithFiles(control: Control, { files = {}, reply }: Project) {
  const { workDir } = control.addSession(
    { ...HOME, id: 'sess_files', title: 'Files', workDir: 'project' },
    reply
      ? [
          { role: 'user', payload: 'Show me.' },
          { role: 'agent', payload: reply },
        ]
      : [],
  );
  await mkdir(workDir, { recursive: true });
  for (const [path, content] of Object.entries(files)) {
    await mkdir(dirname(join(workDir, path)), { recursive: true });
    await writeFile(join(workDir, path), content);
  }
}

interface Chat extends Project {
  query?: string;
  online?: boolean;
  stored?: Record<string, string>;
}

/** Adds the session "sess_files", and opens its chat in English. */
export async function openChatWithFiles(
  openApp: Stage['openApp'],
  { query = '', online = true, stored, ...project }: Chat,
) {
  const app = await openApp({
    path: `/chat/sess_files${query}`,
    language: 'en',
    signedIn: true,
    stored,
    async arrange(control) {
      await addChatWithFiles(control, project);
      control.setMachineOnline(HOME.machineId, online);
    },
  });
  // The list of models comes from the machine. When the list is there, the app can use the machine.
  await at(app.page, 'composer-model').or(at(app.page, 'desktop-model')).waitFor();
  if (project.reply) await transcript(app.page).getByText('Show me.').waitFor();
  return { ...app, transcript: transcript(app.page), workDir: join(app.service.folder, 'project') };
}

export async function pressFileBrowser(page: Page): Promise<void> {
  await at(page, 'composer-plus').click();
  await at(page, 'composer-menu-browser').click();
}
