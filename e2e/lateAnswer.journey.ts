import { expect, test } from 'vitest';
import { at, surfaceApp } from './support/app';
import { putClockAhead } from './support/clock';
import { CONSENTED, say } from './support/conversation';
import { lateAnswer, troubles } from './support/lateAnswer';

const openApp = surfaceApp('desktop');

test.each(troubles)(
  '%s: an hour after an agent has asked, the person opens the window again and answers',
  async (_, trouble) => {
    const story = lateAnswer(trouble);
    const { page, control, url } = await openApp({
      signedIn: true,
      language: 'en',
      stored: CONSENTED,
      path: '/chat/talk',
      async arrange(control, page) {
        story.arrange(control);
        await page.addInitScript(putClockAhead, story.clockBefore);
      },
    });
    const title = at(page, 'acp-permission-notice').getByText(/^(Old|New)\?$/);
    await say(page, 'Tidy up');
    await title.waitFor();
    await page.goto('about:blank');

    await story.letHourPass(control);
    await page.addInitScript(putClockAhead, story.clockAfter - story.clockBefore);
    await page.goto(`${url}/machines`);
    await at(page, 'session-item-talk').click();
    await title.waitFor();
    expect(await title.textContent()).toBe('New?');
    await at(page, 'acp-permission-allow_once').click();
    await title.waitFor({ state: 'detached' });
    expect(story.answers(control)).toEqual(['reject_once', 'allow_once']);
  },
);
