import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { at, chromiumPath } from './support/app';
import { transcript } from './support/conversation';
import { signIn } from './support/shell';

/** As long as the bundler may need for its first build on a busy computer. */
const BUILD = { timeout: 500_000 };

test('`npm start` runs an app that prints no error, and ends everything that it has started', {
  timeout: 600_000,
}, async () => {
  // The test runner sets `NODE_ENV`, and `npm test` sets `CI`. Both would change what the bundler builds.
  const { PATH, HOME, TMPDIR } = process.env;
  const command = spawn(process.execPath, ['scripts/start.mjs'], {
    cwd: fileURLToPath(new URL('..', import.meta.url)),
    env: { PATH, HOME, TMPDIR } as object as NodeJS.ProcessEnv,
  });
  onTestFinished(() => void command.kill());
  let printed = '';
  for (const output of [command.stdout, command.stderr]) {
    output.setEncoding('utf8').on('data', (text) => {
      printed += text;
    });
  }
  const address = () => /http:\S+/.exec(printed)?.[0] ?? '';
  await expect.poll(address, BUILD).not.toBe('');

  const browser = await chromium.launch({ executablePath: chromiumPath });
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  const errors: string[] = [];
  const servers = new Set<string>();
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  page.on('pageerror', ({ stack }) => errors.push(`${stack}`));
  page.on('request', (request) => servers.add(new URL(request.url()).origin));
  await page.goto(address(), BUILD);
  await signIn(page);
  await at(page, 'room-row-room_launch').click();
  await at(page, 'room-conversation').getByRole('article').first().waitFor();
  await page.goBack();
  await at(page, 'root-tab-projects').click();
  await at(page, 'project-row').filter({ hasText: 'atlas-web' }).click();
  await at(page, 'session-row-sess_login').click();
  await transcript(page).getByRole('article').first().waitFor();
  expect(errors).toEqual([]);

  command.kill('SIGINT');
  expect(await once(command, 'close')).toEqual([0, null]);
  expect(printed).not.toMatch(/ERROR|Error:/);
  // One for the app, and the service.
  expect(servers.size).toBe(2);
  for (const server of servers) await expect(fetch(server)).rejects.toThrow();
});
