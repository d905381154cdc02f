/*
 * Checks the tab bar of the phone app: its names and keyboard use, its place on the screen, the
 * tab chosen at a start, the screen a tab keeps, and its badges. The tests press tabs by key or
 * click, and wait with `waitForScreen` before they go on, because the next step depends on the
 * screen that is open. Where a state could be visible for just a moment, a script in the page
 * records it while the test navigates, and the test reads the record at the end.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { at, phoneApp } from './support/app';
import { addSession, goBack, waitForScreen } from './support/shell';

const openApp = phoneApp();

const tab = (page: Page, name: string) => page.getByRole('tab', { name });

test.each([
  ['en', ['Projects', 'Chat', 'Agents', 'Settings']],
  ['zh', ['项目', '群聊', '智能体', '设置']],
] as const)('in %s every tab has its name and opens by keyboard', async (language, names) => {
  const [projects, rooms, agents, settings] = names;
  const { page } = await openApp({ signedIn: true, language });
  await waitForScreen(page, 'rooms');
  // A dot doesn't match a line break, so the four tabs have to stand on consecutive lines in this
  // order, with the second one selected.
  expect(await page.getByRole('tablist').ariaSnapshot()).toMatch(
    new RegExp(
      `tab "${projects}".*\n.*tab "${rooms}" \\[selected].*\n.*tab "${agents}".*\n.*tab "${settings}"`,
    ),
  );

  // The focus stays on the pressed tab, although every screen draws its own bar.
  await tab(page, rooms).focus();
  // Each row starts from the focus that the row before left behind. From rooms, one Tab leads to
  // agents and another to settings. Three times Shift+Tab then leads back to projects, so the
  // order of the rows matters.
  for (const [keys, screen, name] of [
    [['Tab'], 'agents', agents],
    [['Tab'], 'settings', settings],
    [['Shift+Tab', 'Shift+Tab', 'Shift+Tab'], 'projects', projects],
    [['Tab'], 'rooms', rooms],
    [['Shift+Tab'], 'projects', projects],
  ] as const) {
    for (const key of [...keys, 'Enter']) await page.keyboard.press(key);
    await waitForScreen(page, screen);
    // `and` demands that a single element is both the selected tab and the focused one.
    await page.getByRole('tab', { name, selected: true }).and(page.locator(':focus')).waitFor();
  }
});

test('the bar is in the same place in every drawn frame', async () => {
  const { page } = await openApp({ signedIn: true });
  await waitForScreen(page, 'rooms');
  // A font that arrives during the recording could change the bar's size and add a second entry.
  await page.evaluate(() => document.fonts.ready);
  const seen = await page.evaluateHandle(() => {
    const positions = new Set<string>();
    const look = () => {
      const bars = [...document.querySelectorAll<HTMLElement>('[role=tablist]')]
        .filter((bar) => bar.checkVisibility())
        .map((bar) => {
          const { x, bottom, width, height } = bar.getBoundingClientRect();
          // The icons are characters of Unicode's private use area.
          const icons = bar.textContent.match(/\p{Co}/gu)?.length;
          return { x, bottom, width, height, icons };
        });
      // The set keeps equal strings once, so a bar that stays the same leaves one entry, however
      // many frames are drawn.
      positions.add(JSON.stringify(bars));
      requestAnimationFrame(look);
    };
    look();
    return positions;
  });
  for (const name of ['projects', 'rooms', 'agents', 'settings', 'projects']) {
    await at(page, `root-tab-${name}`).click();
    await waitForScreen(page, name);
  }
  // The outer array has one item because all frames looked the same, and the inner one because one
  // bar was visible. The height may be any number, but a change of it would have added another
  // entry.
  expect(
    (await seen.evaluate((positions) => [...positions])).map((look) => JSON.parse(look)),
  ).toEqual([[{ x: 0, bottom: 844, width: 390, height: expect.any(Number), icons: 4 }]]);
});

test('the app opens on rooms after a first sign-in, and later on the tab used last', async () => {
  const { page, url } = await openApp();
  await at(page, 'phone-input').fill('13800138000');
  await at(page, 'code-input').fill('123456');
  await at(page, 'login-btn').click();
  await waitForScreen(page, 'rooms');

  for (const name of ['agents', 'projects']) {
    await at(page, `root-tab-${name}`).click();
    await waitForScreen(page, name);
    // The address names no tab, so the app has to remember which one was open.
    await page.goto(url);
    await waitForScreen(page, name);
  }
});

test('the projects tab keeps its screen while another tab is open', async () => {
  const { page, url } = await openApp({
    signedIn: true,
    path: '/notification-open?sessionId=s1',
    arrange: (control) => addSession(control),
  });
  await goBack(page);
  await waitForScreen(page, 'project');
  const project = page.url();

  for (const name of ['rooms', 'agents']) await at(page, `root-tab-${name}`).click();
  await waitForScreen(page, 'agents');
  await at(page, 'root-tab-projects').click();
  await waitForScreen(page, 'project');
  // The tab returns to the same project, not to the list of projects.
  await page.waitForURL(project);

  // The system's back button returns to the project, so the next start opens the projects tab.
  await at(page, 'root-tab-settings').click();
  await waitForScreen(page, 'settings');
  await page.goBack();
  await waitForScreen(page, 'project');
  // This start shows the list: the tab is remembered, but not the project that was open in it.
  await page.goto(url);
  await waitForScreen(page, 'projects');
});

test('tabs and app icon show unread and waiting items, until the person signs out', async () => {
  const { page, control } = await openApp({
    signedIn: true,
    language: 'en',
    arrange(control) {
      const { userId } = addSession(control, { unread: 120 });
      for (const [id, unread] of [
        ['busy', 7],
        ['calm', 1],
        ['read', 0],
      ] as const) {
        control.addRoom(userId, { id, name: id });
        // The three rooms get 7, 1 and 0 messages, so two of them are unread.
        for (let n = 0; n < unread; n += 1) control.addRoomMessage(id, 'Maya', `No. ${n}`);
      }
      control.setLatestCliVersion('0.4.0');
    },
  });
  const badge = () => page.evaluate(() => pushStandIn.badges.at(-1));
  // The drawn badge stops at 99+, while the accessible name keeps the full number.
  await tab(page, 'Projects 120 unread').getByText('99+').waitFor();
  await tab(page, 'Chat 2 unread').getByText('2').waitFor();
  await tab(page, 'Settings Update Available').waitFor();
  // The icon adds the 120 unread items of the session to the number of unread rooms, not of their
  // messages: 120 + 2 = 122.
  await expect.poll(badge).toBe(122);
  await tab(page, 'Projects 120 unread').click();
  await page.getByRole('button', { name: 'atlas', description: '120 unread' }).waitFor();

  control.addRoomMessage('read', 'Maya', 'Anybody here?');
  control.requestToJoinRoom('calm', control.addAccount('+8613900139000').id);
  await tab(page, 'Chat 3 unread Pending requests').waitFor();
  // The message makes a third room unread, so the sum is 120 + 3. The request to join changes the
  // tab's name, but not this number.
  await expect.poll(badge).toBe(123);

  await tab(page, 'Settings').click();
  await at(page, 'settings-account').click();
  await at(page, 'logout').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Logout' }).click();
  await at(page, 'native-login-title').waitFor();
  await expect.poll(badge).toBe(0);
});
