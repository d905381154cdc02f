import { expect, it } from 'vitest';
import { at, surfaceApp } from './app';

const openApp = surfaceApp('desktop');

it('a folder becomes a project and begins a conversation, all by keyboard', async () => {
  const { page, control } = await openApp({ signedIn: true, demo: true, language: 'en' });
  await page.getByRole('button', { name: 'Create project' }).first().press('Enter');

  const folder = at(page, 'desktop-create-project-work-dir');
  await expect.poll(() => at(page, 'desktop-create-project-submit').isEnabled()).toBe(true);
  await folder.fill('src');
  await folder.press('Enter');
  await page.getByRole('alert').waitFor();
  await expect.poll(() => folder.evaluate((field) => field === document.activeElement)).toBe(true);
  expect(control.requests('POST /projects')).toHaveLength(0);

  await folder.fill('  ~/notes ');
  await folder.press('Enter');
  await at(page, 'project-screen').waitFor();
  expect(control.requests('POST /projects')).toHaveLength(1);

  await at(page, 'project-new-chat').press('Enter');
  const models = at(page, 'desktop-launch-models').getByRole('radio');
  await models.first().waitFor();
  const agents = at(page, 'desktop-launch-agents').getByRole('radio');
  await agents.and(page.locator('[tabindex="0"]')).press('ArrowDown');
  await at(page, 'desktop-launch-submit').press('Enter');
  await expect.poll(() => page.url()).toContain('/chat/sess_');
});
