import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, surfaceApp } from './support/app';
import { answer, sent, waitForText } from './support/shell';

const openDesktop = surfaceApp('desktop');
const { userId, machineId } = HOME;

/** A page is free ten seconds after its change was begun. */
const UNTIL_FREE = { timeout: 20_000, interval: 500 };

/** Holds back the requests of this kind. `refuse` answers them with a refusal. */
async function hold(page: Page, method: string, path: string) {
  let refuse = () => {};
  const refused = new Promise<void>((resolve) => {
    refuse = resolve;
  });
  await page.route(path, async (route) => {
    if (route.request().method() !== method) return route.fallback();
    await refused;
    await route.fulfill({ status: 400, body: '{"error":"refused"}' });
  });
  return { refuse };
}

const addAgents = (control: Control) => {
  const seed = { machineId, runtimeAdapter: 'claude', workDir: '~' };
  control.addAgent(userId, { ...seed, displayName: 'Ada' }, 'a');
  control.addAgent(userId, { ...seed, displayName: 'Bo' }, 'b');
};

test('the agent form is free ten seconds after a save was begun; a late failure is told, and the typed text is still there', async () => {
  const { page, control } = await openDesktop({
    path: '/agents/a',
    signedIn: true,
    language: 'en',
    arrange: addAgents,
  });
  await at(page, 'desktop-agent-edit').click();
  const name = at(page, 'desktop-agent-displayName');
  const save = at(page, 'desktop-agent-save');
  const { refuse } = await hold(page, 'PATCH', '**/agents/a');
  await name.fill('Lovelace');
  await save.click();
  await page.keyboard.press('Escape');
  expect(await save.isVisible()).toBe(true);
  await expect
    .poll(async () => {
      await at(page, 'sidebar-agent-b').click();
      return save.isVisible();
    }, UNTIL_FREE)
    .toBe(false);
  refuse();
  await waitForText(page, 'Could not save');
  await answer(page, 'OK');
  await at(page, 'desktop-agent-detail').getByText('Bo').first().waitFor();

  await page.unroute('**/agents/a');
  await at(page, 'sidebar-agent-a').click();
  await at(page, 'desktop-agent-edit').click();
  await expect.poll(() => name.inputValue()).toBe('Lovelace');
  await save.click();
  await at(page, 'desktop-agent-detail').getByText('Lovelace').first().waitFor();
  expect(sent(control, 'PATCH /agents/a')).toHaveLength(1);
});
