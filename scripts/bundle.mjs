import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { fingerprint } from './lib/fingerprint.mjs';
import { bin, main, quietEnv, root, run } from './lib/run.mjs';
import { surfaceNamed } from './lib/surfaces.mjs';

/** Unless `workers` is given, the bundler uses almost every core. */
const exportApp = (args, workers, env) =>
  run(bin('expo'), ['export', ...args, ...(workers ? ['--max-workers', `${workers}`] : [])], {
    env,
    quiet: true,
  });

const webEnv = (surface) => ({
  ...quietEnv,
  EXPO_PUBLIC_SURFACE: surface,
  EXPO_PUBLIC_WORKBENCH: '1',
  EXPO_PUBLIC_THIS_COMPUTER_IS_SIMULATED: '1',
  // The journeys' own server answers these two addresses, in place of the captcha's vendor and the public
  // registry.
  EXPO_PUBLIC_CAPTCHA_SCRIPT_URL: '/captcha.js',
  EXPO_PUBLIC_CLI_REGISTRY_URL: '/registry',
});

/**
 * Returns a text that changes with everything that goes into a bundle: sources, packages and settings.
 */
function sourcesOf(surface) {
  const inputs = [
    ...['src', 'assets', 'public', 'scripts/lib'],
    'node_modules/.package-lock.json',
    ...readdirSync(root).filter((name) => /^\.env|\.(json|config\.[jt]s)$/.test(name)),
  ];
  const files = fingerprint(
    inputs.map((path) => root + path),
    /\.test\.tsx?$|\.generated\./,
  );
  const settings = Object.entries(webEnv(surface)).filter(([name]) => /^EXPO_PUBLIC_/.test(name));
  return JSON.stringify([files, settings.sort()]);
}

export function isBundleFresh(surface) {
  const mark = `${root}dist/${surface}/.sources`;
  return existsSync(mark) && readFileSync(mark, 'utf8') === sourcesOf(surface);
}

/**
 * Refuses letters outside Latin-1. With a single one, a browser needs twice the memory for the whole
 * script, and more time at each start. The minifier escapes such letters, but not in `String.raw` and
 * in kept comments.
 */
function refuseWideLetters(folder) {
  const scripts = readdirSync(folder, { recursive: true }).filter((name) => name.endsWith('.js'));
  for (const name of scripts) {
    const source = readFileSync(`${folder}/${name}`, 'utf8');
    const index = source.search(/[\u0100-\uffff]/);
    if (index < 0) continue;
    throw new Error(
      `To be written as an escape, in ${name}:\n${source.slice(index - 80, index + 20)}`,
    );
  }
}

/**
 * Checks and completes the files of a surface. The two modules are imported only here, because a caller
 * may have to install their packages first.
 */
async function finish(surface, folder) {
  const { startDatabaseEarly } = await import('./lib/earlyDatabase.mjs');
  const { refuseTooNew } = await import('./lib/oldestBrowser.mjs');
  refuseWideLetters(folder);
  // Guests may have an old browser, so the build refuses code that is too new. The other surfaces need a
  // newer browser anyway, to run SQLite.
  if (surface === 'browser') refuseTooNew(folder);
  else startDatabaseEarly(folder);
}

/** Builds the app of one surface, with the workbench that the journeys use. */
export async function bundleWeb(surface, workers) {
  // Computed before the build. If a file is edited during the build, the bundle counts as outdated.
  const sources = sourcesOf(surface);
  const folder = `${root}dist/${surface}`;
  // Another command may be serving or building the folder at the same time, so the app is built in a folder
  // of its own and moved at the end.
  const draft = `${folder}.${process.pid}`;
  try {
    await exportApp(['--platform', 'web', '--output-dir', draft], workers, webEnv(surface));
    await finish(surface, draft);
    writeFileSync(`${draft}/.sources`, sources);
    rmSync(folder, { recursive: true, force: true });
    renameSync(draft, folder);
  } finally {
    rmSync(draft, { recursive: true, force: true });
  }
}

const nativePlatforms = ['android', 'ios'];

/**
 * Builds the phone's release bundle for the tests, with a source map for errors. The real app is built
 * with the phones' tools.
 */
export async function bundleNative(platform, workers) {
  const sources = sourcesOf(platform);
  const folder = `dist/${platform}`;
  rmSync(root + folder, { recursive: true, force: true });
  await exportApp(
    ['--platform', platform, '--no-bytecode', '--source-maps', '--output-dir', folder],
    workers,
  );
  writeFileSync(`${root}${folder}/.sources`, sources);
}

if (process.argv[1]?.endsWith('bundle.mjs')) {
  const [, , target] = process.argv;
  main(() =>
    nativePlatforms.includes(target) ? bundleNative(target) : bundleWeb(surfaceNamed(target)),
  );
}
