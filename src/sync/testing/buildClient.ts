import { fileURLToPath } from 'node:url';
import { compileFunction } from 'node:vm';
import { build } from 'esbuild';
import type * as client from '@/sync/testing/client';

export type Client = typeof client;

/** The test's replacements for some folders of `platform/`. */
export interface Device {
  appState: typeof import('@/platform/appState');
  database: typeof import('@/platform/database');
  keyValue: typeof import('@/platform/keyValue');
  network: typeof import('@/platform/network');
}

const FACILITY = /[\\/]platform[\\/](appState|database|keyValue|network)[\\/]index\.ts$/;

let code: Promise<string> | undefined;

async function bundle(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL('./client.ts', import.meta.url))],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'client',
    plugins: [
      {
        name: 'device',
        setup: ({ onLoad }) =>
          onLoad({ filter: FACILITY }, ({ path }) => ({
            contents: `module.exports = device.${FACILITY.exec(path)?.[1]};`,
          })),
      },
    ],
  });
  return `${outputFiles[0]?.text}\nreturn client;`;
}

/**
 * Loads all modules of the client again, as a new start of the app would. They use the given device, and
 * `globals` instead of Node's own functions. Several clients can run at the same time.
 */
export async function buildClient(
  device: Device,
  globals: Record<string, unknown>,
): Promise<Client> {
  code ??= bundle();
  const run = compileFunction(await code, ['device', ...Object.keys(globals)], {
    filename: 'client.js',
  });
  return run(device, ...Object.values(globals));
}
