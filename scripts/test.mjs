import { stripVTControlCharacters } from 'node:util';
import { bundleNative, bundleWeb } from './bundle.mjs';
import { check } from './check.mjs';
import { ensureChromium } from './lib/chromium.mjs';
import { ensurePackages } from './lib/install.mjs';
import { bin, quietEnv, run } from './lib/run.mjs';

async function step(name, work) {
  const start = Date.now();
  try {
    await work();
    console.log(`✓ ${name} (${((Date.now() - start) / 1000).toFixed(0)} s)`);
  } catch (error) {
    console.error(`✗ ${name}`);
    throw error;
  }
}

let passed = 0;

async function vitest(config, env = quietEnv) {
  const output = await run(bin('vitest'), ['run', '--config', config], { env, quiet: true });
  passed += Number(/Tests\s+(\d+) passed/.exec(stripVTControlCharacters(output))?.[1] ?? 0);
}

try {
  await ensurePackages();
  await step('types and lint', check);
  await step('unit and client tests', () => vitest('vitest.config.mts'));
  for (const surface of ['phone']) await step(`web bundle: ${surface}`, () => bundleWeb(surface));
  await step('Android bundle', () => bundleNative('android'));

  const env = { ...quietEnv, CHROMIUM_PATH: await ensureChromium() };
  await step('browser journeys', () => vitest('e2e/vitest.config.mts', env));
  console.log(`${passed} passed, 0 failed`);
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}
