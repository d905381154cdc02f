import { spawn } from 'node:child_process';
import { createServer } from 'node:net';
import { ensurePackages } from './lib/install.mjs';
import { bin, quietEnv, root } from './lib/run.mjs';

/** The wanted port, or the next free one after it. */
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

await ensurePackages();

const servicePort = await freePort(4310);
const appPort = await freePort(8081);
const serviceUrl = `http://localhost:${servicePort}`;
const appUrl = `http://localhost:${appPort}`;

const children = [];
let ending = false;

function end(code) {
  if (ending) return;
  ending = true;
  for (const child of children) {
    try {
      process.kill(-child.pid, 'SIGTERM');
    } catch {
      // It has ended by itself.
    }
  }
  process.exitCode = code;
}

function start(command, args, options = {}) {
  // A group of its own: ending the command ends what it has started, too.
  const child = spawn(command, args, { cwd: root, detached: true, ...options });
  child.on('exit', (code) => end(code ?? 0));
  children.push(child);
  return child;
}

process.on('SIGINT', () => end(0));
process.on('SIGTERM', () => end(0));

start(bin('tsx'), ['local-service/main.ts', '--port', String(servicePort)], {
  stdio: ['ignore', 'ignore', 'inherit'],
});
const app = start(bin('expo'), ['start', '--web', '--port', String(appPort)], {
  env: {
    ...quietEnv,
    EXPO_PUBLIC_SERVER_URL: serviceUrl,
    EXPO_PUBLIC_CLI_REGISTRY_URL: `${serviceUrl}/registry`,
    EXPO_PUBLIC_WORKBENCH: '1',
    BROWSER: 'none',
    CI: '',
  },
  stdio: ['ignore', 'pipe', 'pipe'],
});
// The bundler talks a lot and repeats the page's console; only its complaints are worth showing.
app.stdout.on('data', (data) => /ERROR|WARN|failed/.test(data) && process.stdout.write(data));
app.stderr.on('data', (data) => !/^\S*Skipping /.test(data) && process.stderr.write(data));

// The bundler builds the app on the first request: ask for it now, so that the page opens at once.
const waitForApp = async () => {
  for (;;) {
    if (ending) return false;
    const page = await fetch(appUrl).catch(() => null);
    const script = page?.ok && /<script src="([^"]+)"/.exec(await page.text())?.[1];
    if (script) {
      const bundle = await fetch(new URL(script.replaceAll('&amp;', '&'), appUrl));
      await bundle.arrayBuffer();
      return true;
    }
    await new Promise((resolve) => setTimeout(resolve, 300));
  }
};

console.log('Building the app …');
if (await waitForApp())
  console.log(`
  Vantorel runs at   ${appUrl}
  Sign in with       13800138000, any code of six digits

  A phone's width suits it best. Ctrl-C ends it.
`);
