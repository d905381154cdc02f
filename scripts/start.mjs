import { createServer } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { ensurePackages } from './lib/install.mjs';
import { bin, endAll, isEnding, launch, main, quietEnv } from './lib/run.mjs';
import { surfaceNamed } from './lib/surfaces.mjs';

/** The given port, or the next free one. */
async function freePort(wanted) {
  for (let port = wanted; port < wanted + 50; port++) {
    const free = await new Promise((resolve) => {
      const probe = createServer();
      probe.once('error', () => resolve(false));
      probe.listen(port, '127.0.0.1', () => probe.close(() => resolve(true)));
    });
    if (free) return port;
  }
  throw new Error(`No free port from ${wanted} on.`);
}

/** Starts the service or the bundler. If one of the two ends, the other one is ended too. */
const startTogether = (command, args, options) =>
  launch(command, args, options).on('exit', (code) => endAll(code ?? 1));

/**
 * The bundler builds the app at the first request. That request is made here, so that the page opens at
 * once.
 */
async function waitForApp(appUrl) {
  while (!isEnding()) {
    const page = await fetch(appUrl).catch(() => null);
    const script = page?.ok && /<script src="([^"]+)"/.exec(await page.text())?.[1];
    if (script) {
      const bundle = await fetch(new URL(script.replaceAll('&amp;', '&'), appUrl));
      await bundle.arrayBuffer();
      return;
    }
    await pause(300);
  }
}

await main(async () => {
  const surface = surfaceNamed(process.argv[2]);
  await ensurePackages();

  const servicePort = await freePort(4310);
  const appPort = await freePort(8081);
  const serviceUrl = `http://localhost:${servicePort}`;
  const appUrl = `http://localhost:${appPort}`;

  // Ctrl-C is the usual way to end this command, so the exit code is 0.
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => endAll(0));
  startTogether(
    bin('tsx'),
    // The service needs the app's address, because its invitations to rooms lead to the app.
    ['local-service/main.ts', '--port', String(servicePort), '--web-app', appUrl],
    { stdio: ['ignore', 'ignore', 'inherit'] },
  );
  // Without `--localhost`, the bundler would serve the whole network.
  const app = startTogether(
    bin('expo'),
    ['start', '--web', '--localhost', '--port', String(appPort)],
    {
      env: {
        ...quietEnv,
        EXPO_PUBLIC_SURFACE: surface,
        EXPO_PUBLIC_SERVER_URL: serviceUrl,
        EXPO_PUBLIC_CLI_REGISTRY_URL: `${serviceUrl}/registry`,
        EXPO_PUBLIC_THIS_COMPUTER_IS_SIMULATED: '1',
        // The browser surface also contains the public pages.
        ...(surface === 'browser' && { EXPO_PUBLIC_SITE_URL: appUrl }),
        EXPO_PUBLIC_WORKBENCH: '1',
        BROWSER: 'none',
        // If `CI` were set, the bundler would ignore changed files.
        CI: '',
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    },
  );
  // The bundler prints much, and repeats the page's console. Only errors and warnings are shown.
  app.stdout.on('data', (data) => /ERROR|WARN|failed/.test(data) && process.stdout.write(data));
  app.stderr.on('data', (data) => !/^\S*Skipping /.test(data) && process.stderr.write(data));

  console.log(`Building the ${surface} surface …`);
  await waitForApp(appUrl);
  if (isEnding()) return;
  console.log(`
  Vantorel runs at   ${appUrl}${surface === 'browser' ? '/spaces/room_product' : ''}
${surface === 'browser' ? `  The guide          ${appUrl}/docs\n` : ''}  Sign in with       13800138000, any code of six digits

  ${surface === 'phone' ? "A phone's width suits it best. " : ''}Ctrl-C ends it.
`);
});
