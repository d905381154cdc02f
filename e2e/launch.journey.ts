import { expect, test } from 'vitest';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { openLaunchPanel } from './support/conversation';

const openApp = phoneApp();

async function openProject() {
  const app = await openApp({
    signedIn: true,
    language: 'en',
    path: `/project?machineId=${HOME.machineId}&workDir=/code/app`,
    arrange: (control) =>
      control.addSession({ ...HOME, id: 's1', workDir: '/code/app' }, [
        { role: 'user', payload: 'Hello' },
      ]),
  });
  await openLaunchPanel(app.page);
  return app;
}

test('two presses in one frame create one session, without any request', async () => {
  const { page, control } = await openProject();
  await at(page, 'agent-chip-codex').click();
  await page.getByText('Launch Codex').waitFor();
  await at(page, 'project-launch-button').evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await page.waitForURL(/\/chat\/sess_[0-9a-f-]{36}$/);
  await page.goBack();
  await at(page, 'session-row-s1').waitFor();
  await page.reload();
  await at(page, 'session-row-s1').waitFor();
  expect(await page.getByTestId(/^session-row-sess_[0-9a-f-]{36}$/).count()).toBe(1);
  expect(control.requests('POST /sessions*')).toEqual([]);
});

test('eleven models are shown in a sheet; recent models and defaults are still there after a reload', async () => {
  const { page, control } = await openProject();
  const install = async (count: number) => {
    const models = Array.from({ length: count }, (_, n) => ({ id: `m${n}`, name: `Model ${n}` }));
    control.installAgents(HOME.machineId, [{ type: 'claude' }, { type: 'cursor', models }]);
    await at(page, 'project-agent-refresh-button').click();
  };
  await install(10);
  const cursor = at(page, 'agent-chip-cursor');
  await cursor.waitFor();
  const place = await cursor.boundingBox();
  await cursor.click();
  for (const id of ['m1', 'm2', 'm3', 'm0']) await at(page, `model-chip-${id}`).click();
  // The agent's many models haven't moved the list of agents.
  expect(await cursor.boundingBox()).toEqual(place);

  await install(11);
  await at(page, 'model-selector-row').click();
  await page.getByRole('searchbox').fill('MODEL 10');
  await at(page, 'model-row-m1').waitFor({ state: 'hidden' });
  await at(page, 'model-row-m10').click();
  await at(page, 'project-set-default-button').click();
  await page.getByText('Cursor · Model 10').waitFor();
  await at(page, 'agent-chip-claude').click();

  // The panel is opened before the service has answered with the list of projects, which contains the
  // defaults.
  let sendAnswer = () => {};
  const answerAllowed = new Promise<void>((resolve) => {
    sendAnswer = resolve;
  });
  await page.route('**/projects', (route) => answerAllowed.then(() => route.continue()));
  await page.reload();
  await openLaunchPanel(page);
  await page.getByText('Not set').waitFor();
  sendAnswer();
  await page.getByRole('button', { name: 'Project default', exact: true }).waitFor();
  await page.getByText('Launch Cursor').waitFor();
  await at(page, 'model-selector-row').click();
  await expect
    .poll(() => at(page, 'model_selector_recent').innerText())
    .toMatch(/^Recently used\s+Model 10\W+Model 3\s+Model 2\s*$/);
});
