import { expect, test, vi } from 'vitest';

const IPHONE = 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X)';
const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)';
const WEBKIT = 'AppleWebKit/605.1.15 (KHTML, like Gecko)';
const CHROMIUM = 'AppleWebKit/537.36 (KHTML, like Gecko)';
const HARMONY = `OpenHarmony 5.0) ${CHROMIUM} Chrome/114.0.0.0 Safari/537.36 ArkWeb/4.1.6.1`;

test.each([
  [
    'a phone',
    true,
    `Mozilla/5.0 (Linux; Android 10; K) ${CHROMIUM} Chrome/126.0 Mobile Safari/537.36`,
  ],
  ['an iPhone', true, `${IPHONE} ${WEBKIT} Version/17.5 Mobile/15E148 Safari/604.1`],
  [
    "an iPhone, but not Apple's",
    true,
    `${IPHONE} ${WEBKIT} CriOS/126.0 Mobile/15E148 Safari/604.1`,
  ],
  [
    "a phone, but not Google's",
    true,
    `Mozilla/5.0 (Linux; U; Android 12; K) ${CHROMIUM} Version/4.0 Chrome/89.0 Mobile Safari/537.36 OwnBrowser/16.7`,
  ],
  ['a Mac', true, `${MAC} ${WEBKIT} Version/17.5 Safari/605.1.15`],
  ['a computer', true, 'Mozilla/5.0 (X11; Linux x86_64; rv:127.0) Gecko/20100101 Firefox/127.0'],
  [
    "a phone's app",
    false,
    `Mozilla/5.0 (Linux; Android 14; K; wv) ${CHROMIUM} Version/4.0 Chrome/126.0 Mobile Safari/537.36 App/8.0`,
  ],
  [
    "a phone's app with an engine of its own",
    false,
    `Mozilla/5.0 (Linux; Android 10; K) ${CHROMIUM} Version/4.0 Chrome/100.0 Mobile Safari/537.36 App/8.0`,
  ],
  [
    "a phone's app with the engine of a browser",
    false,
    `Mozilla/5.0 (Linux; Android 6.0; K) ${CHROMIUM} Version/4.0 Chrome/37.0 Mobile OwnBrowser/6.8 TBS/036824 Safari/537.36 App/6.5`,
  ],
  ['a phone with HarmonyOS', true, `Mozilla/5.0 (Phone; ${HARMONY} Mobile OwnBrowser/5.0`],
  ['a computer with HarmonyOS', true, `Mozilla/5.0 (PC; ${HARMONY}`],
  ["a HarmonyOS phone's app", false, `Mozilla/5.0 (Phone; ${HARMONY} Mobile`],
  ["an iPhone's app", false, `${IPHONE} ${WEBKIT} Mobile/15E148 App/8.0`],
  ["an iPad's app, which names a Mac", false, `${MAC} ${WEBKIT}`],
])('the browser of %s has tabs: %s', async (_, expected, userAgent) => {
  for (const name of ['window', 'document']) vi.stubGlobal(name, {});
  vi.stubGlobal('navigator', { userAgent });
  vi.resetModules();
  const { hasTabs } = await import('.');
  expect(hasTabs()).toBe(expected);
});
