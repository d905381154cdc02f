import { ensurePackages } from './lib/install.mjs';

const began = Date.now();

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

try {
  await ensurePackages();
  const { ensureChromium } = await import('./lib/chromium.mjs');
  const { bin, quietEnv, run } = await import('./lib/run.mjs');
  const { check } = await import('./check.mjs');
  const { bundleAndroid, bundleWeb, surfaces } = await import('./bundle.mjs');

  await step('types and lint', check);
  await step('unit and client tests', () => run(bin('vitest'), ['run'], { quiet: true }));
  for (const surface of surfaces) await step(`web bundle: ${surface}`, () => bundleWeb(surface));
  await step('Android bundle', bundleAndroid);

  const chromium = await ensureChromium();
  await step('browser journeys', () =>
    run(bin('vitest'), ['run', '--config', 'e2e/vitest.config.mts'], {
      env: { ...quietEnv, CHROMIUM_PATH: chromium },
      quiet: true,
    }),
  );
  console.log(`All passed in ${((Date.now() - began) / 1000).toFixed(0)} s.`);
} catch (error) {
  console.error(error.message);
  process.exitCode = 1;
}
