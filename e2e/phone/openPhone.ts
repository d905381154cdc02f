import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import Sqlite from 'better-sqlite3';
import type { Browser } from 'playwright-core';
import { startLocalService } from '../../local-service/server';
import { startApp } from './host/app';
import { diskIn } from './host/disk';
import type { Line } from './host/line';
import type { ShadowNode } from './host/shadowTree';
import { until } from './host/until';
import { isScreen, visibleNodes, wordsIn } from './host/visible';
import type { Phone, PhoneElement, PhoneOpening, PhonePlatform, Target } from './phone';

/** The scheme by which other apps know this one. */
const addressOf = (url: string) => (url.startsWith('/') ? `vantorel://${url}` : url);

/** Puts documents where the app's own store will look for them. */
function store(folder: string, documents: Record<string, string>) {
  const file = new Sqlite(join(folder, 'ExpoSQLiteStorage'));
  file.exec('CREATE TABLE storage (key TEXT PRIMARY KEY NOT NULL, value TEXT)');
  file.pragma('user_version = 1');
  const insert = file.prepare('INSERT INTO storage VALUES (?, ?)');
  for (const entry of Object.entries(documents)) insert.run(entry);
  file.close();
}

/** A phone with the app on it, which runs on a fresh service unless it is given one. */
export async function openPhone(
  platform: PhonePlatform,
  browser: Browser,
  opening: PhoneOpening = {},
): Promise<Phone> {
  const { language, demo } = opening;
  let service = opening.service ?? (await startLocalService({ demo, control: true }));
  const ownService = opening.service ? undefined : service;
  const folder = mkdtempSync(join(tmpdir(), 'vantorel-phone-'));
  const disk = diskIn(folder);

  const session = opening.signedIn ? service.control.signIn() : undefined;
  const { user, ...tokens } = session ?? {};
  store(disk.databases, {
    'vantorel:server': JSON.stringify({
      resolvedUrl: service.url,
      region: 'cn',
      detectedAt: Date.now(),
      source: 'timezone',
    }),
    ...(language && { lang: language }),
    ...(user && { 'vantorel_auth:user': JSON.stringify(user) }),
    ...opening.stored,
  });
  if (user) {
    const credentials = JSON.stringify({ ...tokens, userId: user.id });
    writeFileSync(disk.keychain, JSON.stringify({ vantorel_auth: credentials }));
  }
  await opening.arrange?.(service.control);

  const line: Line = { isCut: false };
  const launch = ({ url, notification }: Pick<PhoneOpening, 'url' | 'notification'>) =>
    startApp(platform, browser, disk, line, { url: url && addressOf(url), notification });
  let app = launch(opening);

  const nodesWhere = (isMeant: (node: ShadowNode) => boolean) =>
    [...app.tree.roots.values()].flatMap((root) => [...visibleNodes(root)].filter(isMeant));
  const isText = ({ view }: ShadowNode) => view === 'RCTText';
  const nodesOf = (target: Target) =>
    typeof target === 'string'
      ? nodesWhere(({ props }) => props.testID === target)
      : nodesWhere((node) => isText(node) && target.test(wordsIn(node)));
  const elementOf = (node: ShadowNode): PhoneElement => ({
    testID: node.props.testID,
    text: app.views.isField(node) ? app.views.textIn(node) : wordsIn(node),
    props: node.props,
    frame: app.tree.layoutOf(node)?.frame ?? { x: 0, y: 0, width: 0, height: 0 },
  });
  /** For whoever looks for the reason of a failure. */
  const onScreen = () => {
    const texts = nodesWhere(isText).map((node) => wordsIn(node).slice(0, 60));
    return `on a screen that says: ${texts.join(' | ')}\n\nThe app's log:\n${app.faults.tellLog()}`;
  };
  /** Nothing more comes after a crash. */
  const waitFor: typeof until = (condition, what = `${condition}`) =>
    until(() => {
      app.faults.throwCrash();
      return condition();
    }, what);
  /** Counted in turns, since a busy computer gives the app none for a while. */
  async function writingEnds() {
    let statements = -1;
    for (let calm = 0; calm < 20; calm += 1) {
      await pause(15);
      if (app.databases.statements() !== statements) calm = 0;
      statements = app.databases.statements();
    }
  }
  const nodeFor = (target: Target, isWanted = (_node: ShadowNode) => true) =>
    waitFor(
      () => nodesOf(target).filter(isWanted).at(-1),
      () => `${target} ${onScreen()}`,
    );
  /** Nobody presses what is dimmed. */
  const buttonFor = (target: Target) =>
    nodeFor(target, ({ props }) => !props.accessibilityState?.disabled);
  const arrival = <T>(queue: () => T[], what: string) =>
    waitFor(
      () => queue().shift(),
      () => `${what} ${onScreen()}`,
    );

  return {
    platform,
    get service() {
      return service;
    },
    get control() {
      return service.control;
    },

    route: () =>
      nodesWhere(isScreen)
        // The navigator's keys are names with 21 signs of chance behind them.
        .map(({ props }) => `${props.screenId}`.slice(0, -22))
        .join('/'),
    find: (target) => nodesOf(target).map(elementOf),
    see: async (target) => elementOf(await nodeFor(target)),
    press: async (target) => app.views.press(await buttonFor(target)),
    longPress: async (target) => app.views.longPress(await buttonFor(target)),
    type: async (target, text) => app.views.type(await nodeFor(target), text),
    scroll: async (target, y) => app.views.scrollTo(await nodeFor(target), 0, y),
    until: waitFor,

    openUrl(url) {
      const event = { url: addressOf(url) };
      app.engine.emit('url', event);
      app.modules.emit('ExpoLinking', 'onURLReceived', event);
    },
    openNotification(notification) {
      const response = app.pushes.press(notification);
      app.modules.emit('ExpoNotificationsEmitter', 'onDidReceiveNotificationResponse', response);
    },
    goBack() {
      if (platform === 'android') return app.engine.emit('hardwareBackPress');
      const screen = nodesWhere(isScreen).at(-1);
      if (screen) app.tree.send(screen, 'topDismissed', { dismissCount: 1 });
    },
    background() {
      // An iPhone passes through a state between the two.
      if (platform === 'ios') app.setActivity('inactive');
      app.setActivity('background');
    },
    foreground: () => app.setActivity('active'),

    cutOff() {
      line.isCut = true;
      app.sockets.breakAll();
    },
    reconnect() {
      line.isCut = false;
    },
    openSockets: () => app.sockets.open(),

    alert: () => arrival(() => app.system.alerts, 'an alert'),
    photoPicker: () => arrival(() => app.system.photoPickers, 'a picker of pictures'),
    documentPicker: () => arrival(() => app.system.documentPickers, 'a picker of documents'),
    shareSheet: () => arrival(() => app.system.shareSheets, 'a sheet to share'),
    get openedUrls() {
      return app.system.openedUrls;
    },
    saved: { downloads: disk.downloads, photos: disk.photos },

    async webPage(testID) {
      const view = await waitFor(
        () =>
          nodesWhere(
            ({ view, props }) => view === 'RNCWebView' && (!testID || props.testID === testID),
          ).at(-1),
        () => `a web view ${testID ?? ''} ${onScreen()}`,
      );
      return waitFor(() => app.webViews.pageOf(view.tag), 'the page of a web view');
    },

    async restart(start = {}) {
      if (app.system.activity === 'background') await writingEnds();
      await app.end();
      service = start.service ?? service;
      app = launch(start);
    },
    takeFaults: () => app.faults.take(),
    async close() {
      await app.end();
      await ownService?.close();
      await pause(0);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
