import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { expect, it, onTestFinished } from 'vitest';

/** A command that starts another one, which stays connected to the port until it ends. */
const lingering = (port: number) => `
  require('node:child_process').spawn(process.execPath, ['-e', 'net.connect(${port}, "127.0.0.1")']);`;

/** Runs the lingering command, and beside it one that fails as soon as the script's input ends. */
const script = (port: number) => `
  import { once } from 'node:events';
  import { main, run } from '${new URL('./run.mjs', import.meta.url)}';
  const node = (code) => run(process.execPath, ['-e', code], { quiet: true });
  const fail = () => node('console.log("it " + "broke"); process.exit(3)');
  await main(() =>
    Promise.all([node(${JSON.stringify(lingering(port))}), once(process.stdin.resume(), 'end').then(fail)]),
  );
  process.stdin.destroy();`;

it.each([
  ['a command fails', undefined, 1, /^it broke\n.* ended with 3\n$/],
  ['Ctrl-C is pressed', 'SIGINT', 130, /^$/],
  ['the terminal closes', 'SIGHUP', 129, /^$/],
] as const)('a script ends all its commands when %s', async (_, signal, exitCode, printed) => {
  const server = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const child = spawn(process.execPath, ['--input-type=module', '-e', script(port)]);
  let complaints = '';
  child.stderr.on('data', (data) => {
    complaints += data;
  });
  const [grandchild] = (await once(server, 'connection')) as [Socket];
  onTestFinished(() => void grandchild.destroy());

  if (signal) child.kill(signal);
  else child.stdin.end();

  const [[code]] = await Promise.all([once(child, 'close'), once(grandchild.resume(), 'close')]);
  expect(code).toBe(exitCode);
  expect(complaints).toMatch(printed);
});
