/*
 * Tests what the app does with a scanned code: pair a machine, approve a sign-in elsewhere, or
 * open a room's invitation. Codes reach the scanner through a simulated camera or as a chosen
 * picture, and the requests recorded by `control` show what was sent and when. Where two devices
 * take part, they share one service, so that an approval on one appears on the other. The last
 * test approves a computer without any scan.
 */
import { toBuffer } from 'qrcode';
import { expect, test } from 'vitest';
import { WEB_APP_URL } from '@/service/settings';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { holdUp, installCamera } from './support/camera';
import { button, goBack } from './support/shell';

const openApp = phoneApp();
const CLAIM = 'POST /machines/pair/claim';

/**
 * Opens the app with the simulated camera installed, to which `holdUp` later shows a code.
 */
const openScanner = (path = '/scan') =>
  openApp({ path, signedIn: true, language: 'en', arrange: (_, page) => installCamera(page) });

test('a machine is paired by keyboard with one request, although the list of machines cannot be loaded at first, and its page opens in place of the form', async () => {
  const { page, control } = await openScanner('/machines');
  control.addUnpairedMachine('vt-abcd-efgh-ijkl', { id: 'machine_studio', name: 'Studio' });
  await button(page, 'Add machine').press('Enter');
  await page.getByRole('button', { name: /^Scan QR code/ }).press('Enter');
  await at(page, 'scan-camera').waitFor();

  // Refuses the list until `clearFaults`, however often it is loaded. The claim has another path
  // and succeeds, which leaves the machine paired but not yet shown.
  control.next('GET /machines', { type: 'refuse', status: 503 }, Infinity);
  await holdUp(page, 'vt-abcd-efgh-ijkl');
  await button(page, 'Connect').press('Enter');
  await page.getByRole('alert').getByText('Pairing was confirmed, but the machine list').waitFor();
  control.clearFaults();
  // Retrying may load the list again but must not claim again. The token can be found in just one
  // claim at the end.
  await button(page, 'Retry').press('Enter');

  await page.getByRole('heading', { name: 'Machine paired successfully' }).waitFor();
  await button(page, 'OK').press('Enter');
  await at(page, 'machine-identity').getByText('Studio').waitFor();
  // A single step back leads from the machine to the list. If the form were still in the history,
  // it would appear here instead.
  await goBack(page);
  await at(page, 'machine-card-machine_studio').waitFor();
  expect(control.requests(CLAIM).map(({ body }) => body)).toEqual([
    { pairToken: 'vt-abcd-efgh-ijkl' },
  ]);
});

test("another device's sign-in is approved only after a confirmation", async () => {
  const { page, control, service } = await openScanner();
  // Plays the other device, which asks the service for a sign-in code.
  const created = await fetch(`${service.url}/auth/qr/create`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: '{}',
  });
  const { qrId } = await created.json();
  await holdUp(page, `qr:${qrId}`);

  await page.getByRole('heading', { name: 'Sign in on another device?' }).waitFor();
  // Reading the code must not approve anything. The request may go out only after the button below
  // is pressed.
  expect(control.requests('POST /auth/qr/confirm')).toEqual([]);
  await button(page, 'Log in').click();
  await page.getByText('Login confirmed on new device').waitFor();
  expect(control.requests('POST /auth/qr/confirm')).toHaveLength(1);
});

test('without a camera, a picture can be used; an invitation without its last character is refused', async () => {
  const { page, control } = await openApp({ path: '/scan', signedIn: true, language: 'en' });
  // A link with an invitation of the given length: 32 characters are accepted, 31 are not.
  const link = (length: number) => `${WEB_APP_URL}/spaces/r1?invite=${'i'.repeat(length)}`;
  const choose = async (buffer: Buffer) => {
    const chooser = page.waitForEvent('filechooser');
    await button(page, 'Choose QR from Photos').click();
    await (await chooser).setFiles({ name: 'code.png', mimeType: 'image/png', buffer });
  };

  // The shortened link is not taken for an invitation. It lands in the pairing form as if it were
  // a machine's token, and the service refuses it. That explains why the one claim at the end
  // contains the whole link.
  await choose(await toBuffer(link(31)));
  await button(page, 'Connect').click();
  await page.getByText('Pairing failed. Check that the token is correct.').waitFor();
  await choose(await toBuffer(link(32)));
  await at(page, 'room-join-screen').waitFor();

  // The room id moves from the path of the scanned link into the query, next to the unchanged
  // token.
  expect(new URL(page.url()).search).toBe(`?roomId=r1&invite=${'i'.repeat(32)}`);
  expect(control.requests(CLAIM).map(({ body }) => body)).toEqual([{ pairToken: link(31) }]);
});

const openApproval = () =>
  openApp({
    path: '/authorize/intent-0001',
    language: 'en',
    theme: 'dark',
    arrange: (control) => control.addComputerSignIn('intent-0001'),
  });

test("a phone scans a computer's code, and waits for the computer, which shows the sign-in even if the tab with the code is not open", async () => {
  const computer = await openApproval();
  await computer.page.getByRole('tab', { name: 'Scan to sign in' }).press('Enter');
  // The code is kept as a picture and the computer then switches to another tab, so the approval
  // has to arrive while the code is not on show.
  const code = await computer.page.getByRole('img', { name: 'Scan to sign in' }).screenshot();
  await computer.page.getByRole('tab', { name: 'Phone number', selected: false }).press('Enter');
  await at(computer.page, 'phone-input').waitFor();

  const { page } = await openApp({
    path: '/scan',
    service: computer.service,
    signedIn: true,
    language: 'en',
    arrange: (_, page) => installCamera(page),
  });
  const { control } = computer;
  // Leaves the person without a machine, so that the phone has to wait for one after the approval.
  control.removeMachine(HOME.machineId);
  await holdUp(page, code);
  await button(page, 'Connect').waitFor();
  // The code is recognized without being claimed as a machine, and nothing is approved before the
  // press on Connect.
  expect(control.requests(CLAIM)).toEqual([]);
  await button(page, 'Connect').click();
  await computer.page.getByText('Sign-in confirmed').waitFor();
  await button(page, 'OK').click();
  await at(page, 'machines-screen').getByText('Loading machines').waitFor();
  // The machine appears after the phone has begun to wait, and must show up there without a
  // reload.
  control.addMachine(HOME.userId, { id: 'studio', name: 'Studio' });
  control.setMachineOnline('studio', true);
  await at(page, 'machine-card-studio').waitFor();
});

test('a code sent by text message approves a computer, and signs nobody in to this browser', async () => {
  const { page } = await openApproval();
  await at(page, 'phone-input').fill('13800138000');
  await at(page, 'code-input').fill('1234');
  await button(page, 'Confirm sign-in').click();
  await page.getByText('Sign-in confirmed').waitFor();
  expect(await page.title()).toBe('Sign in to Vantorel · Vantorel');
  // The code confirms the computer's sign-in and nothing else. No session may be stored in the
  // browser in which it was typed.
  expect(await page.evaluate(() => localStorage.getItem('vantorel_auth'))).toBeNull();
});
