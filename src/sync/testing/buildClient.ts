import { fileURLToPath } from 'node:url';
import { compileFunction } from 'node:vm';
import { build } from 'esbuild';
import type * as client from '@/sync/testing/client';

export type Client = typeof client;

/** The test's replacements for these folders of `platform/`. */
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
 * Loads the client as a new process would: every module is evaluated anew, with the given device, and with
 * `globals` in place of those of Node. Several clients can run side by side.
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
