import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { fingerprint } from './lib/fingerprint.mjs';
import { bin, main, quietEnv, root, run } from './lib/run.mjs';
import { surfaceNamed } from './lib/surfaces.mjs';

/** Without a number of workers the bundler takes nearly every core. */
const exportApp = (args, workers, env) =>
  run(bin('expo'), ['export', ...args, ...(workers ? ['--max-workers', `${workers}`] : [])], {
    env,
    quiet: true,
  });

const webEnv = (surface) => ({
  ...quietEnv,
  EXPO_PUBLIC_SURFACE: surface,
  EXPO_PUBLIC_WORKBENCH: '1',
  EXPO_PUBLIC_PLAYS_THIS_COMPUTER: '1',
  // The journeys serve a challenge of their own in the vendor's place.
  EXPO_PUBLIC_CAPTCHA_SCRIPT_URL: '/captcha.js',
  // Nor do they ask the public registry anything.
  EXPO_PUBLIC_CLI_REGISTRY_URL: '/registry',
  // A guest waits for the whole app on a phone's network: it goes without what nobody imports.
  ...(surface === 'browser' && {
    EXPO_UNSTABLE_METRO_OPTIMIZE_GRAPH: '1',
    EXPO_UNSTABLE_TREE_SHAKING: '1',
  }),
});

/** Stands for everything that goes into a web bundle: sources, packages and settings. */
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
 * One letter beyond Latin-1 makes a browser hold the whole script in twice the memory, and read it for
 * longer at each start. The minifier escapes such letters, but not in `String.raw` and in kept comments.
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

/** What this needs is imported only now: whoever calls for a bundle may have to install it first. */
async function finish(surface, folder) {
  const { startDatabaseEarly } = await import('./lib/earlyDatabase.mjs');
  const { refuseTooNew } = await import('./lib/oldestBrowser.mjs');
  refuseWideLetters(folder);
  // Guests bring whatever browser they have; the other surfaces need one that runs SQLite.
  if (surface === 'browser') refuseTooNew(folder);
  else startDatabaseEarly(folder);
}

/** The app of one surface as a folder of files, with the workbench that the journeys use. */
export async function bundleWeb(surface, workers) {
  // Taken first: an edit during the build leaves the bundle stale.
  const sources = sourcesOf(surface);
  const folder = `${root}dist/${surface}`;
  // Another command may be serving the folder, or building it too.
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
 * The phone's release bundle for its tests, with a map that leads from a fault to its source. The app
 * itself is built by the phone's tools.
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
