import { gzipSync } from 'node:zlib';
import { onTestFinished, test } from 'vitest';
import { at, chromiumPath } from '../e2e/support/app';
import { openStage } from '../e2e/support/stage';
import { countDrawnRows, rowsDrawnBy } from './countDrawnRows';
import { median, report } from './report';
import { threadClock } from './threadClock';

const MESSAGES = 1000;

test("a guest's room", async () => {
  const stage = await openStage('browser', chromiumPath);
  onTestFinished(() => stage.close());
  const sizes: Promise<number>[] = [];
  const { page } = await stage.openApp({
    path: '/spaces/large',
    demo: true,
    async arrange(control, page) {
      control.addRoom('user_demo', { id: 'large', name: 'Large' });
      control.addRoomMessages('large', 'Maya', MESSAGES);
      await page.addInitScript(countDrawnRows, ['message']);
      page.on('response', (response) => {
        if (!/\.(js|ttf)$/.test(response.url())) return;
        sizes.push(response.body().then((content) => gzipSync(content).length));
      });
    },
  });
  await at(page, 'phone-input').waitFor();
  const firstLoad = (await Promise.all(sizes)).reduce((sum, size) => sum + size);
  await at(page, 'phone-input').fill('13800138000');
  await at(page, 'code-input').fill('123456');
  await at(page, 'login-btn').click();
  const older = at(page, 'room-older');
  await older.waitFor();
  // The button disappears when the oldest messages arrive, perhaps just before it is pressed.
  while (await older.isVisible()) await older.click({ timeout: 1000 }).catch(() => {});
  await at(page, 'room-input').click();
  const usedTime = await threadClock(page);
  const costs: number[] = [];
  const rows = await rowsDrawnBy(page, async () => {
    for (const key of 'Typing in a room that has been read far back') {
      const before = await usedTime();
      await page.keyboard.press(key);
      await page.waitForTimeout(50);
      costs.push((await usedTime()) - before);
    }
  });

  report(`A guest's room with ${MESSAGES} messages loaded`, [
    {
      what: 'Script and icons that the first visit loads, compressed',
      result: `${Math.round(firstLoad / 1000)} KB`,
      aim: 'under 420 KB',
      reached: firstLoad < 420_000,
    },
    {
      what: 'A key press, up to the frame that shows it',
      result: `${median(costs).toFixed(1)} ms`,
      aim: 'under 16 ms',
      reached: median(costs) < 16,
    },
    { what: 'Rows drawn for key presses', result: `${rows}`, aim: 'none', reached: rows === 0 },
  ]);
});
