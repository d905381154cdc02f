import { describe, expect, it } from 'vitest';
import { surfaceApp } from './support/app';

describe.each([
  ['phone', 390, 'web'],
  ['desktop', 1280, 'desktop'],
] as const)('the bundle of the %s', (surface, width, platform) => {
  const openApp = surfaceApp(surface);

  it(`opens ${width} points wide and calls itself "${platform}" at the relay`, async () => {
    const { page, control } = await openApp({ signedIn: true });
    const opening = () => control.requests('relay.open')[0]?.url;
    await expect.poll(opening).toContain(`platform=${platform}`);
    expect(await page.evaluate(() => innerWidth)).toBe(width);
  });
});
