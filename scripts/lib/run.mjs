import { spawn } from 'node:child_process';
import { constants } from 'node:os';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('../..', import.meta.url));

/** The tools ask for nothing outside this machine, say nothing about it and rewrite no file. */
export const quietEnv = {
  ...process.env,
  EXPO_NO_TELEMETRY: '1',
  EXPO_OFFLINE: '1',
  EXPO_NO_DEPENDENCY_VALIDATION: '1',
  EXPO_NO_TYPESCRIPT_SETUP: '1',
  EXPO_UNSTABLE_HEADLESS: '1',
};

/** A command that a package of ours brings along. */
export const bin = (name) => `${root}node_modules/.bin/${name}`;

/** What a command gets to clear up after itself. */
const GRACE_MS = 5000;
const SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'];

const running = new Set();
let ending = false;

/** Whether the script is on its way out. What fails from then on has only been cut short. */
export const isEnding = () => ending;

function signalGroup(child, signal) {
  try {
    process.kill(-child.pid, signal);
  } catch {
    // It has ended by itself.
  }
}

/** Ends every command that runs, and lets no other start. The script ends with the last of them. */
export function endAll(exitCode) {
  if (ending) return;
  ending = true;
  process.exitCode = exitCode;
  for (const child of running) {
    signalGroup(child, 'SIGTERM');
    setTimeout(() => signalGroup(child, 'SIGKILL'), GRACE_MS).unref();
  }
}

// Also when the script itself crashes.
process.on('exit', () => {
  for (const child of running) signalGroup(child, 'SIGTERM');
});

const interrupt = (signal) => endAll(128 + constants.signals[signal]);

/** Starts a command in a group of its own, so that whatever it starts in turn ends with it. */
export function launch(command, args, options) {
  if (ending) throw new Error('Ended.');
  const child = spawn(command, args, { cwd: root, env: quietEnv, detached: true, ...options });
  // Ctrl-C does not reach another group by itself.
  if (running.size === 0) for (const signal of SIGNALS) process.on(signal, interrupt);
  running.add(child);
  child.on('close', () => {
    signalGroup(child, 'SIGTERM');
    running.delete(child);
    if (running.size === 0) for (const signal of SIGNALS) process.off(signal, interrupt);
  });
  return child;
}

/** Runs a command to its end and gives its output. That of a quiet one shows only when it fails. */
export function run(command, args, { env = quietEnv, quiet = false } = {}) {
  return new Promise((resolve, reject) => {
    const stdio = quiet ? ['ignore', 'pipe', 'pipe'] : ['ignore', 'inherit', 'inherit'];
    const child = launch(command, args, { env, stdio });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream?.setEncoding('utf8').on('data', (text) => {
        output += text;
      });
    }
    child.on('error', reject);
    child.on('close', (code, signal) => {
      if (code === 0 && !ending) return resolve(output);
      reject(new Error(`${output}"${[command, ...args].join(' ')}" ended with ${signal ?? code}`));
    });
  });
}

/** The body of a script: the first failure is told in words, and ends all that still runs. */
export async function main(work) {
  try {
    await work();
  } catch (error) {
    if (!ending) console.error(error.message);
    endAll(1);
  }
}
