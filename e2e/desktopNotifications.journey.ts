import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { HOME } from '../local-service/server';
import { at, surfaceApp } from './support/app';
import { addTalk, CONSENTED, transcript } from './support/conversation';
import { answer, button, openAddress, signIn } from './support/shell';

const openApp = surfaceApp('desktop');
const { userId } = HOME;

declare global {
  /** The notifications that the window has shown. */
  var notices: (NotificationOptions & { title: string })[];
  /** Presses the notification with this index. */
  var pressNotice: (index: number) => void;
  var windowHasFocus: boolean;
}

/** A headless browser shows no notifications, and its window never loses the focus. So both are replaced. */
const replaceNotices = (page: Page) =>
  page.addInitScript(() => {
    globalThis.notices = [];
    const shown: Notice[] = [];
    globalThis.pressNotice = (index) => shown[index]?.onclick?.();
    globalThis.windowHasFocus = true;
    document.hasFocus = () => windowHasFocus;
    class Notice {
      static permission = 'granted';
      onclick?: () => void;
      constructor(title: string, options: NotificationOptions) {
        notices.push({ title, ...options });
        shown.push(this);
      }
      close() {}
    }
    Object.assign(globalThis, { Notification: Notice });
  });

/** Browsers report the change only to the page that has the cursor: the window's own, or the one in an iframe. */
async function setFocus(page: Page, hasFocus: boolean): Promise<void> {
  await page.evaluate((value) => {
    windowHasFocus = value;
  }, hasFocus);
  const isInFrame = await page.evaluate(() => document.activeElement?.tagName === 'IFRAME');
  await (isInFrame ? transcript(page) : page)
    .locator('body')
    .evaluate((_, type) => dispatchEvent(new Event(type)), hasFocus ? 'focus' : 'blur');
}

const noticesOf = (page: Page) => page.evaluate(() => notices.map(({ title }) => title));

test('while the window lacks the focus, the reply in an open chat is announced and stays unread', async () => {
  const { page, control } = await openApp({
    path: '/chat/talk',
    signedIn: true,
    language: 'en',
    stored: CONSENTED,
    async arrange(control, page) {
      await replaceNotices(page);
      addTalk(control, 1, { userState: { sessionId: 'talk', userId } });
    },
  });
  const readCount = () => control.session('talk')?.userState?.lastReadAttentionCount;
  const row = at(page, 'session-item-talk');
  await transcript(page).getByText('Answer 1').click();
  await setFocus(page, false);
  for (const count of [1, 2]) {
    control.addMessage('talk', { id: `news-${count}`, ts: Date.now(), payload: `News ${count}` });
    await transcript(page).getByText(`News ${count}`).waitFor();
    await row.getByText(`${count}`, { exact: true }).waitFor();
  }
  await expect.poll(() => noticesOf(page)).toHaveLength(2);
  expect(await page.evaluate(() => notices[1])).toMatchObject({ renotify: true });
  expect(readCount() ?? 0).toBe(0);

  await setFocus(page, true);
  await expect.poll(readCount).toBe(2);
  await row.getByText('2', { exact: true }).waitFor({ state: 'hidden' });
});

test('while the window lacks the focus, the messages of an open room stay unread, and are announced unless another device has muted them', async () => {
  const { page, control } = await openApp({
    path: '/room-workspace?roomId=team',
    signedIn: true,
    language: 'en',
    async arrange(control, page) {
      await replaceNotices(page);
      control.addRoom(userId, { id: 'team', name: 'Team' });
      control.addRoomMessages('team', 'Maya', 2);
    },
  });
  const reports = () => control.requests('POST /rooms/team/read-state').length;
  const unread = at(page, 'room-row-team').getByText('1', { exact: true });
  async function receive(text: string): Promise<void> {
    control.addRoomMessage('team', 'Maya', text);
    await at(page, 'desktop-room-public-messages').getByText(text).waitFor();
  }
  await expect.poll(reports).toBe(1);
  control.muteRoom('team', userId, { muteRegularNotifications: true });
  await setFocus(page, false);
  await receive('News');
  await unread.waitFor();
  await receive(`@${control.signIn().user.name} Have you seen the news?`);
  await expect.poll(() => noticesOf(page)).toEqual(['New group message']);
  expect(reports()).toBe(1);

  await setFocus(page, true);
  await expect.poll(reports).toBe(2);
  await unread.waitFor({ state: 'hidden' });
});

/** Opens the demo, where two sessions need attention. Each has a notification. */
async function openWithNotices() {
  const app = await openApp({
    path: '/chat/sess_login',
    signedIn: true,
    demo: true,
    language: 'en',
    arrange: (_, page) => replaceNotices(page),
  });
  const { page, control } = app;
  for (const id of ['sess_login', 'sess_checkout']) await at(page, `session-item-${id}`).waitFor();
  await setFocus(page, false);
  for (const [index, id] of ['sess_login', 'sess_checkout'].entries()) {
    control.changeSession(id, { attentionCount: 50, lastAttentionId: 'news' });
    await expect.poll(() => noticesOf(page)).toHaveLength(index + 1);
  }
  return app;
}

test('a pressed notification closes the dialogs of the open page, but asks before typed text is lost', async () => {
  const { page } = await openWithNotices();
  await openAddress(page, '/chat/sess_helper');
  await at(page, 'desktop-chat-title').focus();
  await page.keyboard.press('Shift+F10');
  await page.getByRole('menuitem', { name: 'Scheduled tasks' }).click();
  await at(page, 'schedule-row').first().click();
  await at(page, 'schedule-prompt').fill('Half a thought');
  await page.evaluate(() => pressNotice(0));
  await answer(page, 'Cancel');
  expect(await at(page, 'schedule-prompt').inputValue()).toBe('Half a thought');

  await page.evaluate(() => [0, 1].forEach(pressNotice));
  await answer(page, 'Discard changes');
  await page.waitForURL('**/chat/sess_checkout');
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
});

test('a pressed notification also asks while the text is being sent, because sending may fail', async () => {
  const { page, control } = await openWithNotices();
  control.next('POST /rooms', { type: 'hang' });
  await button(page, 'Add group chat').click();
  await at(page, 'desktop-room-entry-menu-create').click();
  await at(page, 'desktop-room-create-name').fill('Half a thought');
  await page.keyboard.press('Enter');
  await expect.poll(() => control.requests('POST /rooms')).toHaveLength(1);
  await page.evaluate(() => pressNotice(0));
  await answer(page, 'Cancel');
  expect(await at(page, 'desktop-room-create-name').inputValue()).toBe('Half a thought');
});

test("a pressed notification closes the open page's menu, and the details of its room", async () => {
  const { page } = await openWithNotices();
  await openAddress(page, '/chat/sess_helper');
  await at(page, 'desktop-chat-title').focus();
  await page.keyboard.press('Shift+F10');
  await page.getByRole('menuitem', { name: 'Delete session' }).waitFor();
  await page.evaluate(() => pressNotice(0));
  await page.waitForURL('**/chat/sess_login');
  await expect.poll(() => page.getByRole('menu').count()).toBe(0);

  await openAddress(page, '/room-workspace?roomId=room_launch');
  await at(page, 'desktop-room-more').click();
  await at(page, 'desktop-room-details-dialog').waitFor();
  await page.evaluate(() => pressNotice(1));
  await page.waitForURL('**/chat/sess_checkout');
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
});

test.each([
  ['the same person', undefined, '/chat/sess_checkout'],
  ['somebody else', '13900000777', '/machines'],
])(
  'after a forced sign-out, %s signs in, and the notification that was pressed meanwhile opens only if they may see its session',
  async (_who, phone, path) => {
    const { page, control } = await openWithNotices();
    control.expireAccessTokens();
    control.next('POST /auth/refresh', { type: 'refuse', status: 401 });
    await openAddress(page, '/profile');
    await at(page, 'phone-input').waitFor();
    await page.evaluate(() => pressNotice(1));
    control.clearRequests();
    await signIn(page, phone);
    await expect.poll(() => control.requests('GET /sessions/index/sess_checkout')).not.toEqual([]);
    await page.waitForURL(`**${path}`);
  },
);
