import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Control } from '../local-service/control';
import { barChartPng } from '../local-service/demo/barChartPng';
import { HOME } from '../local-service/server';
import { at, surfaceApp } from './support/app';
import { answer, goBack, sent, waitForText } from './support/shell';

const openPhone = surfaceApp('phone');
const openDesktop = surfaceApp('desktop');
const { userId, machineId } = HOME;

/** Holds back the requests of this kind. The returned function refuses them. */
async function hold(page: Page, method: string, path: string): Promise<() => void> {
  let refuse = () => {};
  const refused = new Promise<void>((resolve) => (refuse = resolve));
  await page.route(path, async (route) => {
    if (route.request().method() !== method) return route.fallback();
    await refused;
    await route.fulfill({ status: 400, body: '{"error":"refused"}' });
  });
  return refuse;
}

/** Tries to leave until `shown` has disappeared. At first, this must not be possible. */
async function leaveLater(leave: () => Promise<unknown>, shown: Locator): Promise<void> {
  const tryToLeave = async () => {
    await leave();
    await shown.waitFor({ state: 'hidden', timeout: 1000 }).catch(() => {});
    return shown.isVisible();
  };
  expect(await tryToLeave()).toBe(true);
  await expect.poll(tryToLeave, { timeout: 20_000 }).toBe(false);
}

const addAgents = (control: Control) => {
  const seed = { machineId, runtimeAdapter: 'claude', workDir: '~' };
  control.addAgent(userId, { ...seed, displayName: 'Ada' }, 'a');
  control.addAgent(userId, { ...seed, displayName: 'Bo' }, 'b');
};

test('the desktop’s agent form can be left while a save takes long; its failure is told, and the typed text is still there', async () => {
  const { page, control } = await openDesktop({
    path: '/agents/a',
    signedIn: true,
    language: 'en',
    arrange: addAgents,
  });
  await at(page, 'desktop-agent-edit').click();
  const name = at(page, 'desktop-agent-displayName');
  const save = at(page, 'desktop-agent-save');
  const refuse = await hold(page, 'PATCH', '**/agents/a');
  await name.fill('Lovelace');
  await save.click();
  await leaveLater(() => at(page, 'sidebar-agent-b').click(), save);
  refuse();
  await waitForText(page, 'Could not save');
  await answer(page, 'OK');
  await at(page, 'desktop-agent-detail').getByText('Bo').first().waitFor();

  await page.unroute('**/agents/a');
  await at(page, 'sidebar-agent-a').click();
  await at(page, 'desktop-agent-detail').getByText('Ada').first().waitFor();
  // The form that was left must not ask about its text here.
  await page.evaluate(() => history.back());
  await at(page, 'desktop-agent-detail').getByText('Bo').first().waitFor();
  await at(page, 'sidebar-agent-a').click();
  await at(page, 'desktop-agent-edit').click();
  await expect.poll(() => name.inputValue()).toBe('Lovelace');
  await save.click();
  await at(page, 'desktop-agent-detail').getByText('Lovelace').first().waitFor();
  expect(sent(control, 'PATCH /agents/a')).toHaveLength(1);
});

test('the desktop’s form for a new agent shows its running creation when it is opened again, and is empty afterwards; only the page in front gets keys', async () => {
  const { page, control } = await openDesktop({
    path: '/spaces/agent-add?roomId=r',
    signedIn: true,
    language: 'en',
    arrange(control) {
      addAgents(control);
      control.addRoom(userId, { id: 'r', name: 'Atlas' });
      control.next('agent.workspace.validate', { type: 'wait', ms: 20_000 });
    },
  });
  const name = at(page, 'desktop-agent-displayName');
  const save = at(page, 'desktop-agent-save');
  const fill = async (text: string) => {
    await name.fill(text);
    await at(page, 'desktop-agent-description').fill('Helps');
    await at(page, 'desktop-agent-workDir').fill('~');
    await page.getByRole('radio', { name: 'Codex' }).click();
  };
  await at(page, 'desktop-agent-add-create').click();
  await fill('Neo');
  await save.click();
  await leaveLater(() => at(page, 'sidebar-agent-b').click(), save);

  await page.keyboard.press('Escape');
  await page.waitForTimeout(500);
  expect(await at(page, 'desktop-agent-detail').isVisible()).toBe(true);
  await at(page, 'sidebar-agents-section-action').click();
  await expect.poll(() => name.inputValue()).toBe('Neo');
  expect(await save.isDisabled()).toBe(true);
  await at(page, 'desktop-agent-detail').getByText('Neo').first().waitFor();
  expect(sent(control, 'POST /agents')).toHaveLength(1);

  const refusePicture = await hold(page, 'PUT', '**/agents/*/avatar');
  await at(page, 'sidebar-agents-section-action').click();
  await fill('Trinity');
  const chooser = page.waitForEvent('filechooser');
  await at(page, 'desktop-agent-avatar').click();
  const buffer = barChartPng([1, 2], [79, 70, 229]);
  await (await chooser).setFiles({ name: 'a.png', mimeType: 'image/png', buffer });
  await at(page, 'desktop-agent-avatar-mine').waitFor();
  await save.click();
  await leaveLater(() => at(page, 'sidebar-agent-b').click(), save);
  refusePicture();
  await waitForText(page, 'Could not save the avatar. Try again.');
  await answer(page, 'OK');
  await at(page, 'sidebar-agents-section-action').click();
  // The agent exists without its picture, so the form must not offer to create it again.
  await expect.poll(() => name.inputValue()).toBe('');
});

test('on the phone, the sheet of a scheduled task and the adding of an agent can be left if they take long', async () => {
  const { page } = await openPhone({
    path: '/spaces/details?roomId=r',
    signedIn: true,
    language: 'en',
    arrange(control) {
      addAgents(control);
      control.addRoom(userId, { id: 'r', name: 'Atlas' });
      const sessionId = control.addAgentToRoom(userId, 'b', 'r', 'auto_follow');
      control.addSchedule({ sessionId, prompt: 'Report' });
    },
  });
  const refuseSave = await hold(page, 'POST', '**/schedules');
  const prompt = at(page, 'schedule-prompt');
  await at(page, 'schedule-row').click();
  await prompt.fill('Count the sign-ups');
  await at(page, 'schedule-save').click();
  await leaveLater(() => page.getByRole('button', { name: 'Close' }).last().click(), prompt);
  refuseSave();
  await waitForText(page, 'Unable to load or save scheduled tasks');

  const refuseAgent = await hold(page, 'POST', '**/agents/a/sessions');
  const submit = at(page, 'agent-add-submit');
  await at(page, 'my-agents-add').click();
  await page.getByRole('checkbox', { name: /^Ada/ }).click();
  await submit.click();
  await leaveLater(() => goBack(page), submit);
  refuseAgent();
  await answer(page, 'OK');
  await at(page, 'my-agents-add').waitFor();
});
