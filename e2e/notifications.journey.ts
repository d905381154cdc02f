import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { HOME } from '../local-service/server';
import { at, phoneApp } from './support/app';
import { transcript } from './support/conversation';
import {
  addSession,
  answer,
  goBack,
  openAddress,
  waitForScreen,
  waitForText,
} from './support/shell';

const openApp = phoneApp();

const TABS = 'vantorel:lastMobileRootTabByAccount';
const storedTabs = (page: Page) =>
  page.evaluate((key) => Object.values(JSON.parse(localStorage.getItem(key) ?? '{}')), TABS);

async function expectScreensBack(page: Page, [top = '', ...beneath]: readonly string[]) {
  await waitForScreen(page, top);
  for (const screen of beneath) {
    await goBack(page);
    await waitForScreen(page, screen);
  }
}

test.each([
  ['sessionId=s1', ['chat', 'project', 'projects'], 'projects'],
  ['sessionId=unknown', ['chat', 'projects'], 'projects'],
  ['sessionId=s1&roomId=r1', ['room', 'rooms'], 'rooms'],
])(
  'the address notification-open?%s opens these screens, the first one in front: %j',
  async (query, screens, tab) => {
    const { page } = await openApp({
      signedIn: true,
      path: `/notification-open?${query}`,
      arrange: (control) => addSession(control),
    });
    await expect.poll(() => storedTabs(page)).toEqual([tab]);
    await expectScreensBack(page, screens);
  },
);

test.each([
  [{ sessionId: 's1' }, ['chat', 'project', 'projects'], 'projects'],
  [{ roomId: 'r1' }, ['room', 'rooms'], 'rooms'],
])(
  'a pressed notification with %j starts the app at its screen, even if reading the stored tabs fails at first',
  async (data, screens, tab) => {
    const { page } = await openApp({
      signedIn: true,
      stored: { [TABS]: '{"somebody else":"agents"}' },
      async arrange(control, page) {
        addSession(control);
        await page.addInitScript(
          ({ data, TABS }) => {
            Object.assign(globalThis, { pushStandIn: { lastOpened: { id: 'n1', data } } });
            // Reading the stored tabs fails at first, and the start waits for them.
            const read = Storage.prototype.getItem;
            let refusals = 2;
            Storage.prototype.getItem = function (key) {
              if (key === TABS && refusals-- > 0) throw new Error('busy');
              return read.call(this, key);
            };
          },
          { data, TABS },
        );
      },
    });
    await expectScreensBack(page, screens);
    expect(await storedTabs(page)).toEqual(['agents', tab]);
  },
);

test.each<[string, string, (() => void)?]>([
  ['its address', '/notification-open?sessionId=s1'],
  ['the system', '/', () => pushStandIn.open({ id: 'n1', data: { sessionId: 's1' } })],
  ['JPush', '/', () => pushStandIn.openThroughJPush({ sessionId: 's1' })],
])(
  'a notification that was opened through %s is shown after the sign-in',
  async (_channel, path, open) => {
    const { page } = await openApp({ path, arrange: (control) => addSession(control) });
    await at(page, 'phone-input').fill('13800138000');
    if (open) await page.evaluate(open);
    await at(page, 'code-input').fill('123456');
    await at(page, 'login-btn').click();
    await expectScreensBack(page, ['chat', 'project', 'projects']);
  },
);

test('a notification is still opened after the person had to sign in again', async () => {
  const { page } = await openApp({
    signedIn: true,
    async arrange(control, page) {
      addSession(control);
      control.expireAccessTokens();
      control.next('POST /auth/refresh', { type: 'refuse', status: 401 });
      await page.addInitScript(() => {
        const lastOpened = { id: 'n1', data: { sessionId: 's1' } };
        Object.assign(globalThis, { pushStandIn: { lastOpened } });
      });
    },
  });
  await at(page, 'phone-input').fill('13800138000');
  await at(page, 'code-input').fill('123456');
  await at(page, 'login-btn').click();
  await expectScreensBack(page, ['chat', 'project', 'projects']);
});

test('if the sign-in expires while the screen of a notification is open, the screen opens again after the next sign-in', async () => {
  const { page } = await openApp({
    signedIn: true,
    async arrange(control, page) {
      control.expireAccessTokens();
      control.next('POST /auth/refresh', { type: 'refuse', status: 401 });
      await page.route('**/auth/refresh', (call) =>
        waitForScreen(page, 'room').then(() => call.continue()),
      );
      await page.addInitScript(() => {
        const lastOpened = { id: 'n1', data: { roomId: 'r1' } };
        Object.assign(globalThis, { pushStandIn: { lastOpened } });
      });
    },
  });
  await at(page, 'phone-input').fill('13800138000');
  await at(page, 'code-input').fill('123456');
  await at(page, 'login-btn').click();
  await page.waitForURL(/roomId=r1/);
  await expectScreensBack(page, ['room', 'rooms']);
});

test('the running app registers for notifications, updates its badge when one arrives, and opens a pressed one', async () => {
  const { page, control } = await openApp({
    signedIn: true,
    arrange: (control) => addSession(control, { unread: 5 }),
  });
  await page.getByRole('tab', { name: '项目 5 条未读' }).waitFor();
  const badge = () => page.evaluate(() => pushStandIn.badges.at(-1));
  await expect.poll(badge).toBe(5);
  const registered = () => control.requests('POST /devices/push-token').map(({ body }) => body);
  await expect.poll(() => registered().length).toBe(2);
  expect(registered()).toEqual(
    expect.arrayContaining([
      { provider: 'expo', platform: 'android', pushToken: 'stand-in-push-token' },
      { provider: 'jpush', platform: 'android', pushToken: null },
    ]),
  );

  await page.evaluate(() => {
    pushStandIn.badges = [];
    pushStandIn.deliver();
  });
  await expect.poll(badge).toBe(5);

  await page.evaluate(() => pushStandIn.open({ id: 'n1', data: { sessionId: 's1' } }));
  await waitForScreen(page, 'chat');
  await page.evaluate(() => pushStandIn.open({ id: 'n2', data: { roomId: 'r1' } }));
  await expectScreensBack(page, ['room', 'rooms']);
  // The session was already on the phone, and both changes of screens have kept the connection open.
  expect(control.requests('GET /sessions/index/s1')).toEqual([]);
  expect(control.requests('relay.open')).toHaveLength(1);
});

test('a question about deleting a conversation stays open over the next one, and names what it deletes', async () => {
  const { page, control } = await openApp({
    signedIn: true,
    language: 'en',
    path: '/chat/lead',
    arrange(control) {
      const worker = 'sess_worker_1';
      const talk = (id: string, title: string, payload: string) =>
        control.addSession({ ...HOME, id, title, workDir: 'atlas' }, [{ role: 'agent', payload }]);
      talk('lead', 'Plans', `[创建 Agent · Links](vantorel://session/${worker}) Opens them.`);
      talk('other', 'Notes', 'Hello');
      talk(worker, 'Links', 'One moment.');
      control.setActivity(worker, {
        runId: 'run',
        runPhase: 'waiting_approval',
        updatedAt: new Date().toISOString(),
      });
    },
  });
  const conversation = transcript(page);
  await conversation.getByText('Links').waitFor();
  await at(page, 'chat-header-details-btn').click();
  await at(page, 'session-delete').click();
  await page.evaluate(() => pushStandIn.open({ id: 'n1', data: { sessionId: 'other' } }));
  await conversation.getByText('Hello').waitFor();
  await waitForText(
    page,
    'One Agent that was started to help is still working, or waiting for your answer.',
  );
  await page
    .getByRole('dialog')
    .getByText(/^Plans\n/)
    .waitFor();
  await answer(page, 'Delete session');
  await expect.poll(() => control.session('lead')?.deletedAt).toBeTruthy();
  await conversation.getByText('Hello').waitFor();
  expect(control.session('other')?.deletedAt).toBeFalsy();
});

test('a notification of an unknown session opens without an answer of the service, but never replaces a screen that the person has opened meanwhile', async () => {
  const { page } = await openApp({
    signedIn: true,
    arrange: (control) => control.next('GET /sessions/index/new', { type: 'hang' }, 9),
  });
  await waitForScreen(page, 'rooms');
  await page.evaluate(async () => {
    const passes = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
    pushStandIn.open({ id: 'n1', data: { sessionId: 'new' } });
    await passes(0);
    document.querySelector<HTMLElement>('[data-testid=root-tab-projects]')?.click();
    // The lookup ends after one second.
    await passes(1500);
  });
  await waitForScreen(page, 'projects');
  await page.evaluate(() => pushStandIn.open({ id: 'n2', data: { sessionId: 'new' } }));
  await expectScreensBack(page, ['chat', 'projects']);
});

test.each<[string, (page: Page, invite: string) => Promise<void>]>([
  [
    'schedule-prompt',
    async (page) => {
      await openAddress(page, '/chat/sess_helper');
      await at(page, 'chat-header-details-btn').click();
      await at(page, 'schedule-row').first().click();
    },
  ],
  [
    'room-join-note',
    (page, invite) => openAddress(page, `/room-join?roomId=plans&invite=${invite}`),
  ],
])(
  'a pressed notification asks before the text in %s is lost, and then the last one opens',
  async (field, open) => {
    const { page, control } = await openApp({ signedIn: true, demo: true, language: 'en' });
    const { id } = control.addAccount('+8613900000777', { name: 'Ben' });
    control.addRoom(id, { id: 'plans', name: 'Plans', joinPolicy: 'approval' });
    await waitForScreen(page, 'rooms');
    await open(page, control.roomInviteToken('plans'));
    await at(page, field).fill('Half a thought');
    const press = (...rooms: string[]) =>
      page.evaluate((ids) => {
        for (const roomId of ids) pushStandIn.open({ id: roomId, data: { roomId } });
      }, rooms);

    await press('first');
    await answer(page, 'Cancel');
    expect(await at(page, field).inputValue()).toBe('Half a thought');
    await press('second');
    await page.getByRole('button', { name: 'Discard changes' }).waitFor();
    await press('third');
    await answer(page, 'Discard changes');
    await page.waitForURL(/roomId=third/);
  },
);

test.each<[string, string, string, (page: Page, invite: string) => Promise<void>]>([
  [
    'room-create-input',
    'room-create-confirm',
    'POST /rooms',
    (page) => at(page, 'rooms-create').click(),
  ],
  [
    'room-join-note',
    'room-join-submit',
    'POST /room-invites/native/join',
    (page, invite) => openAddress(page, `/room-join?roomId=plans&invite=${invite}`),
  ],
])(
  'while the text in %s is being sent, a pressed notification asks too, because sending may fail',
  async (field, submit, request, open) => {
    const { page, control } = await openApp({ signedIn: true, language: 'en' });
    const { id } = control.addAccount('+8613900000777', { name: 'Ben' });
    control.addRoom(id, { id: 'plans', name: 'Plans', joinPolicy: 'approval' });
    control.next(request, { type: 'hang' });
    await waitForScreen(page, 'rooms');
    await open(page, control.roomInviteToken('plans'));
    await at(page, field).fill('Half a thought');
    await at(page, submit).click();
    await expect.poll(() => control.requests(request)).toHaveLength(1);
    await page.evaluate(() => pushStandIn.open({ id: 'n1', data: { roomId: 'first' } }));
    await answer(page, 'Cancel');
    expect(await at(page, field).inputValue()).toBe('Half a thought');
  },
);
