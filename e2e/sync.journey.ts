/*
 * Checks how the phone app keeps, updates and drops its data when the network, the service, the
 * database's worker or the signed-in person changes. The unread count in the name of the projects
 * tab serves as the probe: a test puts a known number into the service, and then waits until the
 * tab shows it. Faults are made from outside the app, by closing the service, by taking the
 * browser context offline or by aborting the request for the worker's script.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { at, phoneApp } from './support/app';
import { addSession } from './support/shell';

const openApp = phoneApp();

const projectsTab = (page: Page, unread: number) =>
  page.getByRole('tab', { name: `Projects ${unread} unread` });

async function openWithUnread(unread: number) {
  const app = await openApp({
    signedIn: true,
    language: 'en',
    arrange: (control) => addSession(control, { unread }),
  });
  await projectsTab(app.page, unread).waitFor();
  return app;
}

test('stored data is shown when the app starts without the service', async () => {
  const { page, service, control } = await openWithUnread(7);
  // The count changes while the app is running, so the 8 after the reload shows that a later
  // update was stored too, not just the 7 of the first load.
  control.changeSession('s1', { attentionCount: 8 });
  await projectsTab(page, 8).waitFor();
  await service.close();
  await page.reload();
  await projectsTab(page, 8).waitFor();
});

test('an app that loses the network before its database has loaded syncs when the network is back', async () => {
  let isLost = true;
  const { page } = await openApp({
    signedIn: true,
    language: 'en',
    async arrange(control, page) {
      addSession(control, { unread: 3 });
      await page.context().route(/\/sqliteWorker[^/]*\.js/, async (route) => {
        // The first request fails and clears the flag at its end. Requests after that go through,
        // so a new attempt can succeed.
        if (!isLost) return route.continue();
        // The page requests this file before the app's own scripts have loaded. Wait for these scripts,
        // because the app couldn't start without them.
        await page.waitForLoadState('domcontentloaded');
        // The network has to be gone before the request is aborted, so that the app meets the
        // failure while it is offline.
        await page.context().setOffline(true);
        await route.abort();
        isLost = false;
      });
    },
  });
  // Without this wait, `setOffline(false)` could run before the route's `setOffline(true)`, and
  // the app would stay offline.
  await expect.poll(() => isLost).toBe(false);
  await page.context().setOffline(false);
  await projectsTab(page, 3).waitFor();
});

test("if SQLite's worker fails to load on a working network, it is requested again", async () => {
  let isLost = true;
  const { page } = await openApp({
    signedIn: true,
    demo: false,
    language: 'en',
    async arrange(control, page) {
      addSession(control, { unread: 3 });
      await page.context().route(/\/sqliteWorker[^/]*\.js/, async (route) => {
        if (!isLost) return route.continue();
        // The page requests this file before the app's own scripts have loaded. The request fails when they
        // have.
        await page.waitForLoadState('domcontentloaded');
        await route.abort();
        isLost = false;
      });
    },
  });
  // The network stays up in this test, so its return can't be what causes the second request.
  await projectsTab(page, 3).waitFor();
});

test('the next person to sign in never sees data of the first', async () => {
  const { page, control } = await openWithUnread(7);
  const { id: userId } = control.addAccount('+8613900139000', { name: 'Maya' });
  const machineId = control.addMachine(userId, { id: 'laptop' }).id;
  // The second person has 2 unread items and the first has 7, so a label tells whose data is on
  // the screen.
  const unread = { userState: { sessionId: 's2', userId }, attentionCount: 2 };
  control.addSession({ id: 's2', userId, machineId, workDir: 'notes', ...unread }, [
    { role: 'agent', payload: 'Ready.' },
  ]);

  await at(page, 'root-tab-settings').click();
  await at(page, 'settings-account').click();
  await at(page, 'logout').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Logout' }).click();
  await at(page, 'phone-input').fill('13900139000');
  await at(page, 'code-input').fill('123456');
  // The observer starts before the sign-in and notes each unread label it finds after a change,
  // even one that is soon replaced. The set lives in the page, and the handle lets the test read
  // it later. A reload in between would lose it.
  const seen = await page.evaluateHandle(() => {
    const marks = new Set<string | null>();
    new MutationObserver(() => {
      for (const mark of document.querySelectorAll('[role=tab] [aria-label$=unread]')) {
        marks.add(mark.ariaLabel);
      }
    }).observe(document.body, { subtree: true, childList: true, attributes: true });
    return marks;
  });
  await at(page, 'login-btn').click();
  await projectsTab(page, 2).waitFor();
  // A brief "7 unread" would stay in the set as a second entry and fail this comparison.
  expect(await seen.evaluate((marks) => [...marks])).toEqual(['2 unread']);
});

test('the header shows a lost network at once, and a lost service only after a while', async () => {
  const { page, service } = await openWithUnread(1);
  const notice = page.getByRole('heading', { name: '(Disconnected)' });
  await page.context().setOffline(true);
  await notice.waitFor({ timeout: 5000 });
  await page.context().setOffline(false);
  // The first notice has to be gone, or the wait after the service closes would find it at once.
  await notice.waitFor({ state: 'hidden' });

  const lostAt = Date.now();
  await service.close();
  await notice.waitFor({ timeout: 20_000 });
  // Together with the timeout above, this means that the notice has to come between 8 and 20
  // seconds after the loss. For a lost network, the limit is 5 seconds.
  expect(Date.now() - lostAt).toBeGreaterThan(8000);
});
