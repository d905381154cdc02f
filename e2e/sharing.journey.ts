import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Control } from '../local-service/control';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { holdUp, installCamera } from './support/camera';
import { CONSENTED, say, transcript } from './support/conversation';
import { button, goBack, openAddress, sent, waitForScreen, waitForText } from './support/shell';

const openApp = phoneApp();
const BEN = '13900000000';
const GRANTS = `/machines/${HOME.machineId}/grants`;
const SHARING = `/machine-sharing?machineId=${HOME.machineId}`;
const TOOLS = `/machine-agents?machineId=${HOME.machineId}`;
const IMPORT = 'agent.external-sessions.import';

const open = (path: string, arrange?: (control: Control) => unknown) =>
  openApp({ path, signedIn: true, language: 'en', stored: CONSENTED, arrange });

async function invite(page: Page, expiry?: string) {
  await at(page, 'machine-share-invite').click();
  if (expiry) await page.getByRole('radio', { name: expiry }).click();
  await at(page, 'machine-share-create').click();
  return at(page, 'machine-invite-url').innerText();
}

test('a new person signs in, accepts an invitation, and loses the machine when it is revoked', async () => {
  const { page, control, service } = await open(SHARING, (control) =>
    control.addAccount(`+86${BEN}`, { name: 'Ben' }),
  );
  const link = await invite(page, 'Forever');
  expect(sent(control, `POST ${GRANTS}`)).toEqual([{}]);
  await button(page, 'Copy link').click();
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe(link);

  const { page: ben } = await openApp({ service, language: 'en', path: new URL(link).pathname });
  await waitForText(ben, 'From 林晓');
  await button(ben, 'Sign in and Accept').click();
  await at(ben, 'phone-input').fill(BEN);
  await at(ben, 'code-input').fill('123456');
  await at(ben, 'login-btn').click();
  await button(ben, 'Accept Share').click();
  await at(ben, 'machine-identity').getByText('Shared by 林晓').waitFor();
  await openAddress(ben, '/agents');
  await waitForText(ben, 'An Agent needs a machine of your own.');
  await ben.goBack();

  control.next('GET /machines', { type: 'refuse' }, Infinity);
  await page.goto(new URL(`/machine/${HOME.machineId}`, page.url()).href);
  // The device doesn't know yet with whom the machine is shared.
  expect(await at(page, 'machine-sharing-entry').innerText()).not.toContain('Only you');
  control.clearFaults();
  await page.goto(new URL(SHARING, page.url()).href);
  await at(page, 'machine-share-people').getByText('Ben').waitFor();
  await button(page, 'Revoke').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Revoke' }).click();
  await waitForText(page, 'No one else can use this machine yet');
  await waitForText(ben, 'Machine not found');
});

test('the QR code of an invitation is scanned, and the invited person cannot manage sharing', async () => {
  const { page, control, service } = await openApp({ path: SHARING, signedIn: true, scale: 2 });
  const link = await invite(page);
  const code = await at(page, 'machine-invite-qr').screenshot();

  control.addAccount(`+86${BEN}`, { name: 'Ben' });
  const { page: ben, url } = await openApp({
    service,
    language: 'en',
    path: '/scan',
    stored: { vantorel_auth: JSON.stringify(control.signIn(`+86${BEN}`)) },
    arrange: (_, page) => installCamera(page),
  });
  await waitForScreen(ben, 'scan');
  await holdUp(ben, code);
  await ben.waitForURL(link);
  await button(ben, 'Accept Share').waitFor();
  control.next('GET /machines', { type: 'refuse' });
  await button(ben, 'Accept Share').click();
  await at(ben, 'machine-identity').waitFor();
  await goBack(ben);
  await at(ben, 'machine-identity').waitFor({ state: 'detached' });
  expect(await ben.getByTestId('machine-invite-screen').count()).toBe(0);

  // Until the service's list arrives, the stored machine counts as Ben's own. Even then, the app must not ask
  // with whom the machine is shared.
  control.next('GET /machines', { type: 'wait', ms: 500 }, Infinity);
  control.clearRequests();
  await ben.goto(url + SHARING);
  await waitForText(ben, 'Only the machine owner can manage');
  expect(control.requests(`GET ${GRANTS}`)).toEqual([]);
});

test("a person signs in to an AI tool, and imports one of the tool's sessions at the second attempt", async () => {
  const { page, control } = await open(TOOLS, (control) =>
    control.addExternalSession(HOME.machineId, {
      agentType: 'acp:scribe',
      agentSessionId: 'own_1',
      cwd: '.',
      title: 'Reading notes',
      messages: [{ role: 'agent', payload: 'Three groups so far.' }],
    }),
  );
  const importSession = async () => {
    await button(page, 'Reading notes Load and continue').click();
    await button(page, 'Load and continue').click();
  };
  await button(page, 'Scribe Sign in required').click();
  await button(page, 'Scribe Available').click();
  control.next(IMPORT, { type: 'refuse', error: 'Open elsewhere' });
  await importSession();
  await waitForText(page, 'Open elsewhere');
  expect(sent(control, 'DELETE /sessions/*')).toEqual([{ nativeCleanupPolicy: 'none' }]);

  await importSession();
  await transcript(page).getByText('Three groups so far.').waitFor();
  await say(page, 'Go on');
  await expect
    .poll(() => sent(control, 'chat.enqueue'))
    .toMatchObject([{ agentSessionId: 'own_1' }]);

  const later = { role: 'agent', payload: 'Four groups now.' } as const;
  control.writeInTerminal(HOME.machineId, 'own_1', later);
  await page.goto(new URL(TOOLS, page.url()).href);
  await button(page, 'Scribe Available').click();
  await button(page, 'Reading notes').click();
  await transcript(page).getByText(later.payload).waitFor();

  const [discarded] = sent(control, IMPORT) as { sessionId: string }[];
  await page.goto(new URL(`/chat/${discarded?.sessionId}`, page.url()).href);
  await at(page, 'chat-not-found').waitFor();
});

test('a sign-in that fails after its screen was left still shows its error', async () => {
  const { page, control } = await open(TOOLS);
  control.next('agent.auth.start', { type: 'hang' });
  await button(page, 'Scribe Sign in required').click();
  await expect.poll(() => sent(control, 'agent.auth.start')).toHaveLength(1);
  await goBack(page);
  await page.getByTestId('machine-agents-screen').waitFor({ state: 'detached' });
  control.closeSockets(1006);
  await waitForText(page, 'Agent sign-in failed');
});

test('the guide notices that a tool was signed in, and hides a test result when another directory is typed', async () => {
  const { page, control, service } = await openApp({
    path: TOOLS,
    signedIn: true,
    language: 'en',
    demo: true,
  });
  await button(page, 'Gemini Sign in required').click();
  await waitForText(page, 'Sign into this AI provider');
  control.installAgents(HOME.machineId, [{ type: 'gemini', authState: 'ready' }]);
  await at(page, 'agent-guide-check').click();
  await at(page, 'agent-guide-state').getByText('Sign-in detected').waitFor();

  await at(page, 'reply-test-directory').fill(`${service.folder}/notes`);
  await at(page, 'reply-test-send').click();
  await waitForText(page, 'Test passed');
  await at(page, 'reply-test-directory').press('x');
  await at(page, 'reply-test-result').waitFor({ state: 'detached' });
  await goBack(page);
  await button(page, 'Gemini Sign-in detected').waitFor();
});
