import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, surfaceApp } from './support/app';
import { CONSENTED, transcript } from './support/conversation';

const openPhone = surfaceApp('phone');
const openDesktop = surfaceApp('desktop');

const WORKER = 'sess_worker_1';

/** A manager, and its worker, which belongs to a named agent that has been deleted. */
function addManager(control: Control): void {
  const place = { ...HOME, workDir: '/code/atlas' };
  const report = (event: string) => `[${event} · Publish](vantorel://session/${WORKER})`;
  control.addSession({ ...place, id: 'manager', title: 'Plans', sessionMode: 'manager' }, [
    { role: 'user', payload: 'Publish the release' },
    { role: 'agent', payload: report('创建 Agent') },
    { role: 'agent', payload: `${report('进展更新')} All tests pass` },
  ]);
  const hidden = { agentIdentityId: 'agent_deleted', nativeSessionVisibility: 'internal' } as const;
  control.addSession({ ...place, ...hidden, id: WORKER, title: 'Publish' }, [
    { role: 'user', payload: 'Publish it' },
  ]);
}

function workerAsks(control: Control): void {
  control.scriptReply(HOME.machineId, [
    { do: 'ask', title: 'Run a command?', content: 'npm publish' },
    { do: 'say', text: 'Published' },
  ]);
  control.say(WORKER, 'Go on');
}

const openManager = {
  signedIn: true,
  language: 'en',
  stored: CONSENTED,
  path: '/chat/manager',
  arrange: addManager,
} as const;

const cards = (page: Page) => transcript(page).locator('.worker-session-card');

test('the question of a worker whose manager is deleted is found through the number on the projects tab', async () => {
  const { page, control } = await openPhone(openManager);
  await cards(page).getByText('All tests pass').waitFor();
  workerAsks(control);
  await cards(page).getByText('Approval needed').waitFor();
  expect(await cards(page).getByText('Approval needed').count()).toBe(1);

  control.deleteSession('manager');
  await page.goto(new URL('/', page.url()).href);
  const tab = at(page, 'root-tab-projects');
  await tab.getByText('1', { exact: true }).waitFor();
  await tab.click();
  await at(page, 'project-row').getByText('1', { exact: true }).waitFor();
  await at(page, 'project-row').click();
  await at(page, `session-row-${WORKER}`).getByText('Approval needed').click();
  await at(page, 'acp-permission-allow_once').click();
  await transcript(page).getByText('Published').waitFor();
  await page.goBack();
  await tab.waitFor();
  expect(await at(page, `session-row-${WORKER}`).count()).toBe(0);
  expect(await tab.getByText('1', { exact: true }).count()).toBe(0);
});

test('while a worker waits, the sidebar lists it, and its card in the open conversation of the manager says so', async () => {
  const { page, control } = await openDesktop(openManager);
  const row = at(page, `session-item-${WORKER}`);
  await cards(page).getByText('All tests pass').waitFor();
  expect(await row.count()).toBe(0);
  workerAsks(control);
  await row.getByText('1', { exact: true }).waitFor();
  for (const name of ['atlas', 'Publish'])
    await page.getByRole('button', { name: `${name}, Approval needed` }).waitFor();
  await cards(page).getByText('Approval needed').click();
  await at(page, 'acp-permission-allow_once').click();
  await transcript(page).getByText('Published').waitFor();
  await row.waitFor({ state: 'detached' });
  await at(page, 'desktop-worker-back').click();
  await cards(page).getByText('All tests pass').waitFor();
});
