import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { run } from './run.mjs';

/** Chromium without a browser window. The app starts in it with a third less work. */
const WINDOWLESS = 'chromium-headless-shell';
const names = [
  WINDOWLESS,
  ...['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'],
];

function findProgram(...names) {
  for (const folder of (process.env.PATH ?? '').split(delimiter))
    for (const name of names) if (existsSync(join(folder, name))) return join(folder, name);
  return null;
}

export const findChromium = () => process.env.CHROMIUM_PATH ?? findProgram(...names);

const mayInstall = () => process.getuid?.() === 0 && existsSync('/usr/bin/apt-get');

async function install(packages) {
  console.log(`Installing ${packages.join(', ')} …`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const apt = (...args) => run('apt-get', ['-q', ...args], { env, quiet: true });
  const attempt = () => apt('install', '-y', '--no-install-recommends', ...packages);
  // The first attempt fails if the system's list of packages is missing or out of date.
  await attempt().catch(() => apt('update').then(attempt));
}

/** Debian's packages, each with a query that finds any installed font with the same characters. */
const fonts = [
  ['fonts-noto-cjk', ':lang=zh-cn'],
  ['fonts-noto-color-emoji', ':color=true:charset=1f600'],
];

/**
 * Installs missing fonts for Chinese and emoji. Without such fonts, these characters are drawn as boxes. That
 * spoils screenshots, but no test notices it.
 */
async function ensureFonts() {
  const lacking = [];
  for (const [name, pattern] of fonts) {
    // A system without the command `fc-list` brings its own fonts, so nothing counts as missing there.
    const found = await run('fc-list', [pattern], { quiet: true }).catch(() => null);
    if (found?.trim() === '') lacking.push(name);
  }
  if (lacking.length === 0) return;
  const warn = () =>
    console.warn(`Some characters will show as boxes: ${lacking.join(', ')} would draw them.`);
  if (mayInstall()) await install(lacking).catch(warn);
  else warn();
}

/**
 * Returns the path of the driver for WebKit, the browser engine of iPhones. If there is no driver, the tests
 * skip this engine.
 */
export async function ensureWebKitDriver() {
  const find = () => findProgram('xvfb-run') && findProgram('WebKitWebDriver');
  if (!find() && mayInstall()) await install(['webkit2gtk-driver', 'xvfb']).catch(() => {});
  if (!find()) console.warn('Nothing is tested in WebKit: its WebKitWebDriver is missing here.');
  return find();
}

/**
 * Returns the browser's path. Installs Debian's Chromium and fonts if they are missing and this process may
 * install packages.
 */
export async function ensureChromium() {
  const isQuickest = process.env.CHROMIUM_PATH || findProgram(WINDOWLESS);
  // Not every system has this package. Any other Chromium works too, but is slower.
  if (!isQuickest && mayInstall()) await install([WINDOWLESS]).catch(() => {});
  if (!findChromium() && mayInstall()) await install(['chromium']);
  const found = findChromium();
  if (!found) throw new Error('This needs Chromium: install it, or name it in CHROMIUM_PATH.');
  await ensureFonts();
  return found;
}
