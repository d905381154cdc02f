import { spawn } from 'node:child_process';
import { constants } from 'node:os';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('../..', import.meta.url));

/**
 * With these settings, the tools make no requests to the internet, send no usage data and change no
 * files.
 */
export const quietEnv = {
  ...process.env,
  EXPO_NO_TELEMETRY: '1',
  EXPO_OFFLINE: '1',
  EXPO_NO_DEPENDENCY_VALIDATION: '1',
  EXPO_NO_TYPESCRIPT_SETUP: '1',
  EXPO_UNSTABLE_HEADLESS: '1',
  // The tests store the address of their own service on the device. An address that is set for the real build, for
  // example in a `.env` file, would be used in its place.
  EXPO_PUBLIC_SERVER_URL: '',
};

/** The path of a command that an installed package provides. */
export const bin = (name) => `${root}node_modules/.bin/${name}`;

/** The time that a command gets to end by itself before it is killed. */
const GRACE_MS = 5000;
const SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'];

const running = new Set();
let ending = false;

/** Whether `endAll` was called. A command that fails afterwards was only interrupted. */
export const isEnding = () => ending;

function signalGroup(child, signal) {
  try {
    process.kill(-child.pid, signal);
  } catch {
    // The command has already ended.
  }
}

/** Ends all running commands, and starts no others. The script ends when the last command has ended. */
export function endAll(exitCode) {
  if (ending) return;
  ending = true;
  process.exitCode = exitCode;
  for (const child of running) {
    signalGroup(child, 'SIGTERM');
    setTimeout(() => signalGroup(child, 'SIGKILL'), GRACE_MS).unref();
  }
}

// Ends the commands even if the script itself crashes.
process.on('exit', () => {
  for (const child of running) signalGroup(child, 'SIGTERM');
});

const interrupt = (signal) => endAll(128 + constants.signals[signal]);

/** Starts a command in its own process group, so that all processes that it starts end with it. */
export function launch(command, args, options) {
  if (ending) throw new Error('Ended.');
  const child = spawn(command, args, { cwd: root, env: quietEnv, detached: true, ...options });
  // Ctrl-C reaches only the script's own process group, so the script has to end the command.
  if (running.size === 0) for (const signal of SIGNALS) process.on(signal, interrupt);
  running.add(child);
  child.on('close', () => {
    // The command may have left other processes running.
    signalGroup(child, 'SIGTERM');
    running.delete(child);
    if (running.size === 0) for (const signal of SIGNALS) process.off(signal, interrupt);
  });
  return child;
}

/** Runs a command and returns its output. With `quiet`, the output is shown only if the command fails. */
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

/**
 * Runs the main part of a script. The first failure is printed, and ends everything that is still
 * running.
 */
export async function main(work) {
  try {
    await work();
  } catch (error) {
    if (!ending) console.error(error.message);
    endAll(1);
  }
}
