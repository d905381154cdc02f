import { bundleNative, bundleWeb, isBundleFresh } from './bundle.mjs';
import { ensureChromium } from './lib/chromium.mjs';
import { ensurePackages } from './lib/install.mjs';
import { bin, main, quietEnv, run } from './lib/run.mjs';

await main(async () => {
  await ensurePackages();
  const chromium = await ensureChromium();
  console.log('Building the app …');
  for (const surface of ['phone', 'desktop', 'browser']) {
    if (!isBundleFresh(surface)) await bundleWeb(surface);
  }
  if (!isBundleFresh('android')) await bundleNative('android');
  // The words after the command select the files, as in `npm run bench database`.
  await run(
    bin('vitest'),
    ['run', '--config', 'bench/vitest.config.mts', ...process.argv.slice(2)],
    { env: { ...quietEnv, CHROMIUM_PATH: chromium } },
  );
});
