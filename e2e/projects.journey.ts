import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { SessionPatch } from '@/model/session/session';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { button, swipeAndDelete, waitForScreen } from './support/shell';

const openApp = phoneApp();

async function openProjects(arrange: (control: Control) => unknown = () => {}) {
  const app = await openApp({ signedIn: true, language: 'en', arrange });
  await at(app.page, 'root-tab-projects').click();
  await waitForScreen(app.page, 'projects');
  return app;
}

const addTalk = (control: Control, id: string, fields: SessionPatch = {}, ts = Date.now()) =>
  control.addSession({ ...HOME, id, title: id, workDir: 'atlas', ...fields }, [
    { role: 'user', ts, payload: 'Hello' },
  ]);

const project = (page: Page, name: string) => at(page, 'project-row').filter({ hasText: name });

async function choose(row: Locator, action: string) {
  const page = row.page();
  await row.hover();
  await page.mouse.down();
  await button(page, action).waitFor();
  await page.mouse.up();
  await button(page, action).click();
}

test('a person creates a project in the home folder, and renames and pins its new session without a network', async () => {
  const { page, control, service } = await openProjects();
  await page.getByText('No projects yet').waitFor();
  await at(page, 'projects-first-step').click();
  control.next('POST /projects', { type: 'refuse', status: 500, error: 'no room' });
  await at(page, 'machine-picker-create').click();
  await at(page, `machine-picker-${HOME.machineId}`).getByText('no room').waitFor();

  control.clearRequests();
  await at(page, 'machine-picker-create').dblclick();
  await waitForScreen(page, 'project');
  expect(control.requests('fs.ls')).toMatchObject([{ body: { path: '~' } }]);
  const folderName = service.folder.split('/').at(-1);
  expect(control.requests('POST /projects')).toMatchObject([
    { body: { workDir: expect.stringMatching(`^/.*${folderName}$`) } },
  ]);

  await at(page, 'project-new-chat').click();
  await at(page, 'project-launch-button').click();
  await page.waitForURL(/\/chat\/sess_[0-9a-f-]{36}$/);
  const draft = at(page, `session-row-${page.url().split('/').at(-1)}`);
  await page.goBack();
  await at(page, 'project-back').click();
  await waitForScreen(page, 'projects');

  await page.route(`${service.url}/**`, (route) => route.abort());
  await page.routeWebSocket(/relay/, (socket) => socket.close());
  await page.reload();
  await at(page, 'project-row').click();
  await choose(draft, 'Rename');
  await at(page, 'rename-session-input').fill(' 周末计划 ');
  await at(page, 'rename-session-confirm').click();
  await draft.getByText('周末计划').waitFor();
  await choose(draft, 'Pin session');
  await choose(draft, 'Mark as unread');
  await draft.getByText('1', { exact: true }).waitFor();
  await choose(draft, 'Mark as read');
  await draft.getByText('1', { exact: true }).waitFor({ state: 'detached' });
  await choose(draft, 'Unpin session');
  expect(control.requests('* /sessions*').filter(({ name }) => !/^GET/.test(name))).toEqual([]);
});

test('a refused renaming keeps the typed name, and a refused deletion keeps the row; deleting the last session closes the page', async () => {
  const { page, control } = await openProjects((control) =>
    addTalk(control, 's1', { workDir: 'a%20b & c' }),
  );
  await project(page, 'a%20b & c').click();
  const row = at(page, 'session-row-s1');
  control.next('PATCH /sessions/s1', { type: 'refuse', status: 500, text: 'The title is taken.' });
  await choose(row, 'Rename');
  await at(page, 'rename-session-input').fill('Plans');
  await page.keyboard.press('Enter');
  await page.getByText('Rename failed').waitFor();
  await page.getByText('The title is taken.').waitFor();
  await button(page, 'OK').click();
  expect(await at(page, 'rename-session-input').inputValue()).toBe('Plans');
  await at(page, 'rename-session-input').fill(' 　');
  await at(page, 'rename-session-confirm').click();
  await at(page, 'rename-session').waitFor({ state: 'detached' });
  expect(control.requests('PATCH /sessions/s1')).toHaveLength(1);

  control.next('DELETE /sessions/s1', { type: 'refuse', status: 403 });
  await swipeAndDelete(row, 'Delete session');
  await page.getByText('Only the session owner can delete this conversation.').waitFor();
  await button(page, 'OK').click();
  await swipeAndDelete(row, 'Delete session');
  await waitForScreen(page, 'projects');

  await swipeAndDelete(project(page, 'a%20b'), 'Delete project');
  await page.getByText('Delete this project and all its conversations?').waitFor();
  await button(page, 'Delete project').last().click();
  await page.getByText('No projects yet').waitFor();
});

test('an agent that waits is found from the list of projects, even if the person has left its question with a half-written answer', async () => {
  const { page, control } = await openProjects((control) => {
    addTalk(control, 's1');
    control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'Go on?', content: 'rm -r old' }]);
    control.say('s1', 'Tidy up');
  });
  const row = at(page, 'session-row-s1');
  await project(page, 'atlas').click();
  await row.click();
  await at(page, 'chat-input').fill('Which files');
  await page.goBack();
  await row.getByText('Which files').waitFor();
  await row.getByText('Approval needed').waitFor();
  await at(page, 'project-back').click();
  const question = project(page, 'atlas').getByText('Approval needed');
  await question.waitFor();
  control.setActivity('s1', null);
  await question.waitFor({ state: 'detached' });
});

test('a pin stays after a reload, and the page of "~/…" waits for the machine to name its folder', async () => {
  const { page, control, url } = await openProjects((control) => {
    addTalk(control, 'old', { workDir: 'older' }, Date.now() - 60_000);
    addTalk(control, 'new', { workDir: 'newer' });
  });
  const isOlderFirst = async () => {
    const [older, newer] = await Promise.all(
      ['older', 'newer'].map((name) => project(page, name).boundingBox()),
    );
    return (older?.y ?? 0) < (newer?.y ?? 0);
  };
  await expect.poll(isOlderFirst).toBe(false);
  await choose(project(page, 'older'), 'Pin project');
  await expect.poll(isOlderFirst).toBe(true);
  await page.reload();
  await expect.poll(isOlderFirst).toBe(true);

  await page.goto(`${url}/project?machineId=${HOME.machineId}&workDir=~`);
  await page.waitForURL(/workDir=%2F/);
  expect(control.requests('POST /projects')).toHaveLength(1);

  // Only the machine knows which folder "~" is. Without it, nobody can say that the folder has no sessions.
  control.addProject(HOME.userId, HOME.machineId, '~');
  control.setMachineOnline(HOME.machineId, false);
  await page.goto(`${url}/project?machineId=${HOME.machineId}&workDir=~`);
  await at(page, 'project-screen').getByText('is offline').waitFor();
});

test('scrolling loads older sessions, and a deleted project is shown as deleted', async () => {
  const { page, control } = await openProjects((control) => {
    for (let age = 0; age < 150; age++) addTalk(control, `s${age}`, {}, Date.now() - age * 60_000);
  });
  const pages = () => control.requests('GET /projects/*/sessions').map(({ url }) => url);
  // The second click meets a session of the project, which must not open.
  await project(page, 'atlas').dblclick({ delay: 100 });
  await at(page, 'session-row-s0').hover();
  expect(pages()).toEqual([expect.stringMatching(/\?limit=100$/)]);
  await expect
    .poll(() => page.mouse.wheel(0, 20_000).then(pages), { interval: 700 })
    .toEqual([expect.anything(), expect.stringMatching(/\?limit=100&before=\d+$/)]);

  await at(page, 'project-back').click();
  control.next('GET /projects/*/sessions', { type: 'refuse', status: 404 });
  await project(page, 'atlas').click();
  await waitForScreen(page, 'project');
  await at(page, 'project-gone').waitFor();
  expect(await at(page, 'project-new-chat').count()).toBe(0);
  expect(await page.getByTestId(/^session-row/).count()).toBe(0);
});

test('a machine that is shared only for viewing cannot be chosen: the picker hides it while it is online, and lists it without a button while it is offline', async () => {
  const { page, control } = await openProjects((control) => {
    const owner = control.addAccount('+8613900000009');
    control.addMachine(owner.id, { id: 'lab', name: 'Lab' });
    control.shareMachine('lab', HOME.userId, 'view');
  });
  await at(page, 'projects-create').click();
  await at(page, 'machine-name').click();
  await at(page, 'machine-name-input').fill('书房');
  await page.keyboard.press('Enter');
  await at(page, 'machine-name').getByText('书房').waitFor();
  expect(await page.getByText('Lab').count()).toBe(0);
  control.setMachineOnline('lab', false);
  await at(page, 'offline-machine-lab').waitFor();
  expect(await at(page, 'offline-machine-lab').getByRole('button').count()).toBe(0);
});

test('after a reload in a chat, the browser’s "Back" shows the project without an error', async () => {
  const { page, control } = await openProjects((control) => addTalk(control, 'first'));
  await project(page, 'atlas').click();
  await at(page, 'session-row-first').click();
  await page.waitForURL(/\/chat\/first$/);
  await page.reload();
  await at(page, 'chat-input').waitFor();
  control.clearRequests();
  await page.goBack();
  await at(page, 'session-row-first').waitFor();
  await expect.poll(() => control.requests('GET /projects/*').length).toBe(1);
  expect(await at(page, 'project-error').count()).toBe(0);
});
