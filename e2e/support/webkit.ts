import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';

/**
 * The path of the program that starts WebKit, the browser engine of iPhones and Safari. Tests control the
 * program with the W3C's WebDriver protocol.
 */
export const webKitDriver = process.env.WEBKIT_DRIVER;

/** The protocol returns an element as an object that has the element's id under this name. */
const ELEMENT = 'element-6066-11e4-a52e-4f735466cecf';

async function freePort(): Promise<number> {
  const server = createServer().listen(0);
  await once(server, 'listening');
  const { port } = server.address() as { port: number };
  await new Promise((resolve) => server.close(resolve));
  return port;
}

export async function openWebKit(driverPath: string) {
  const port = await freePort();
  // `xvfb-run` provides an invisible screen. `detached` creates a process group, so that all its processes
  // can be ended together.
  const driver = spawn('xvfb-run', ['-a', driverPath, `--port=${port}`], {
    detached: true,
    stdio: 'ignore',
  });

  async function ask<T>(path: string, body?: object, method = 'POST'): Promise<T> {
    const response = await fetch(`http://127.0.0.1:${port}/session${path}`, {
      method,
      ...(body && { body: JSON.stringify(body) }),
    });
    const { value } = (await response.json()) as { value: T & { error?: string; message: string } };
    if (!response.ok) throw new Error(`${value.error}: ${value.message}`);
    return value;
  }

  // The driver accepts connections only a moment after its start.
  const session = await retry(driver, () =>
    ask<{ sessionId: string }>('', {
      capabilities: { alwaysMatch: { 'webkitgtk:browserOptions': { args: ['--automation'] } } },
    }),
  );
  const command = <T>(name: string, body: object = {}) =>
    ask<T>(`/${session.sessionId}/${name}`, body);

  /** Runs a function in the page, and waits if it returns a promise. */
  const evaluate = <T, Args extends unknown[]>(
    run: (...args: Args) => T,
    ...args: Args
  ): Promise<Awaited<T>> =>
    command('execute/sync', { script: `return (${run})(...arguments)`, args });

  async function find(testId: string): Promise<string> {
    for (;;) {
      const using = { using: 'css selector', value: `[data-testid="${testId}"]` };
      const element = await command<Record<string, string>>('element', using).catch(() => null);
      if (element?.[ELEMENT]) return element[ELEMENT];
      await pause(200);
    }
  }

  return {
    evaluate,
    /** Moves one input device. The actions have the format of the protocol. */
    act: (device: { type: string; parameters?: object; actions: object[] }) =>
      command('actions', { actions: [{ id: device.type, ...device }] }),
    open: (url: string) => command('url', { url }),
    /** Waits for an iframe in the page. Later commands go to the page inside this iframe. */
    enterFrame: () => retry(driver, () => command('frame', { id: 0 })),
    leaveFrames: () => command('frame', { id: null }),
    click: async (testId: string) => command(`element/${await find(testId)}/click`),
    type: async (testId: string, text: string) =>
      command(`element/${await find(testId)}/value`, { text }),
    async close() {
      await ask(`/${session.sessionId}`, undefined, 'DELETE').catch(() => {});
      if (driver.pid) process.kill(-driver.pid);
    },
  };
}

/** Repeats a request until it succeeds, for at most ten seconds. */
async function retry<T>(driver: ChildProcess, attempt: () => Promise<T>): Promise<T> {
  for (let tries = 0; ; tries++) {
    try {
      return await attempt();
    } catch (error) {
      if (tries === 100 || driver.exitCode !== null) throw error;
      await pause(100);
    }
  }
}
