// Draws the pictures in assets/ from the logo. Run it after the logo or the brand colour changes.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { ensureChromium } from './lib/chromium.mjs';
import { root } from './lib/run.mjs';

const read = (path) => readFileSync(join(root, path), 'utf8');
const brand = JSON.parse(read('app.json')).expo.android.adaptiveIcon.backgroundColor;
const logo = read('src/ui/picture/Logo.tsx');
const paths = [...logo.matchAll(/\bd="([^"]+)"/g)].map(([, d]) => `<path d="${d}"/>`).join('');
const [, strokeWidth] = /strokeWidth=\{([\d.]+)\}/.exec(logo);

/** The middle of the logo's drawn part, which isn't quite the middle of its grid of 24. */
const middle = { x: 12.25, y: 11.75 };

/** `side` is the picture's size in the logo's units. A larger side leaves more space around the logo. */
const pictures = {
  icon: { pixels: 1024, side: 34, ground: `background: ${brand}` },
  // Android may cut a circle out of this picture, with 66/108 of its width. Here that is a circle of 31.8
  // units. The logo fits into it, because the logo needs only 24.5 units.
  'adaptive-icon': { pixels: 1024, side: 52 },
  'notification-icon': { pixels: 96, side: 24 },
  favicon: { pixels: 96, side: 28, ground: `background: ${brand}; border-radius: 22%` },
};

const browser = await chromium.launch({ executablePath: await ensureChromium() });
for (const [name, { pixels, side, ground = '' }] of Object.entries(pictures)) {
  const page = await browser.newPage({ viewport: { width: pixels, height: pixels } });
  await page.setContent(`
    <svg viewBox="${middle.x - side / 2} ${middle.y - side / 2} ${side} ${side}"
      style="position: fixed; inset: 0; ${ground}" fill="none" stroke="white"
      stroke-width="${strokeWidth}" stroke-linecap="round" stroke-linejoin="round">${paths}</svg>`);
  await page.screenshot({ path: join(root, `assets/${name}.png`), omitBackground: true });
}
await browser.close();
