/*
 * Runs one set of browser checks twice, once against the phone bundle and once against the desktop
 * bundle. The table row supplies the viewport width, the platform name, the start path and the
 * test ids that differ between the two. Each test opens its own app through `openApp` and then
 * looks at what happens around the start: the relay address, an early press, the first background
 * colour and the chat page that is loaded ahead.
 */
import { describe, expect, it } from 'vitest';
import { HOME } from '../local-service/server';
import { at, surfaceApp } from './support/app';
import { chatFrame } from './support/chatGallery';
import { addTalk, transcript } from './support/conversation';

const project = `/project?machineId=${HOME.machineId}&workDir=/code/atlas`;

describe.each([
  ['phone', 390, 'web', project, 'session-row-talk', 'root-tab-settings'],
  ['desktop', 1280, 'desktop', '/agents', 'session-item-talk', 'sidebar-open-settings'],
] as const)('the bundle of the %s', (surface, width, platform, path, row, settings) => {
  const openApp = surfaceApp(surface);

  it(`opens ${width} points wide and tells the relay the platform "${platform}"`, async () => {
    const { page, control } = await openApp({ signedIn: true });
    const opening = () => control.requests('relay.open')[0]?.url;
    await expect.poll(opening).toContain(`platform=${platform}`);
    expect(await page.evaluate(() => innerWidth)).toBe(width);
  });

  it('reacts to the first press after the start', async () => {
    const { page } = await openApp({ path: '/spaces', signedIn: true });
    // `commit` ends the wait once the navigation has begun to show the new document, so the press
    // can follow as soon as the button is drawn, without waiting for the load event.
    await page.reload({ waitUntil: 'commit' });
    const button = await at(page, settings).boundingBox();
    if (!button) throw new Error('The button for the settings is not drawn');
    // A press with the mouse, because `click()` would wait for as long as something covers the button.
    await page.mouse.click(button.x + 10, button.y + 10);
    await page.waitForURL(/\/(profile|settings)$/);
  });

  it('is dark in a dark browser before its script has loaded, unless the person has chosen the light theme', async () => {
    const { page } = await openApp();
    await page.emulateMedia({ colorScheme: 'dark' });
    // No script arrives.
    await page.route('**/*.js', () => {});
    const backgroundAtStart = async () => {
      await page.reload({ waitUntil: 'commit' });
      await page.locator('#root').waitFor({ state: 'attached' });
      return page.evaluate(() => {
        // In CSS, "Canvas" is the colour of an empty page.
        document.body.style.color = 'Canvas';
        // The computed value is an `rgb()` string, resolved for the colour scheme in force, so it
        // can be compared with `white`.
        return getComputedStyle(document.body).color;
      });
    };
    const white = 'rgb(255, 255, 255)';
    expect(await backgroundAtStart()).not.toBe(white);
    // The route still holds back the `.js` files during the next reload, so the stored choice has
    // to take effect without them.
    await page.evaluate(() => localStorage.setItem('vantorel:theme', 'light'));
    expect(await backgroundAtStart()).toBe(white);
  });

  it('loads a page for the next conversation before the person opens one', async () => {
    const arrange = (control: Parameters<typeof addTalk>[0]) => addTalk(control, 1);
    const { page } = await openApp({ path, signedIn: true, arrange });
    await at(page, row).waitFor();
    // `frames()` counts the main frame too, so 2 means one iframe.
    await expect.poll(() => page.frames().length, { timeout: 10_000 }).toBe(2);
    // The frame exists before its page has loaded, so wait for the page's scripts.
    await page.frames()[1]?.waitForFunction(() => document.scripts.length > 0);
    const pressedAt = Date.now();
    await at(page, row).click();
    await transcript(page).getByText('Answer 1').waitFor();
    const chat = await chatFrame(page);
    // `timeOrigin` is the moment when the chat's document began to load. A page requested by the
    // click would have a later time than `pressedAt`.
    expect(await chat.evaluate(() => performance.timeOrigin)).toBeLessThan(pressedAt);
  });
});
