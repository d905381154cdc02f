import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import type { ChatWebViewCommand } from '@/chat-page/channel';
import { createChatHtml } from '@/chat-page/chatHtml';
import { longAnswer } from '@/chat-page/recorded/long';
import { agent, conversation, shell, user } from '@/chat-page/recorded/messages';
import { movementsIn, recordFrames } from './support/recordPlaces';
import { openWebKit, webKitDriver } from './support/webkit';

const output = Array.from({ length: 60 }, (_, index) => `line ${index}`).join('\n');

describe.skipIf(!webKitDriver)('in the engine of iPhones', () => {
  let page: Awaited<ReturnType<typeof openWebKit>>;
  beforeAll(async () => {
    page = await openWebKit(String(webKitDriver));
  });
  afterAll(() => page?.close());

  const send = (command: ChatWebViewCommand) =>
    page.evaluate(
      (data) => void dispatchEvent(new MessageEvent('message', { data })),
      JSON.stringify(command),
    );

  const distance = () =>
    page.evaluate(() => {
      const root = document.getElementById('scroll-root') as HTMLElement;
      return root.scrollHeight - root.clientHeight - root.scrollTop;
    });

  const mouse = (...actions: object[]) => page.act({ type: 'pointer', actions });
  const to = (x: number, y: number) => ({
    type: 'pointerMove',
    x: Math.round(x),
    y: Math.round(y),
    duration: 50,
  });
  const [down, up] = [
    { type: 'pointerDown', button: 0 },
    { type: 'pointerUp', button: 0 },
  ];

  const boxOf = (selector: string) =>
    page.evaluate((selector) => {
      const { left, right, top, height } = (
        document.querySelector(selector) as Element
      ).getBoundingClientRect();
      return { left, right, y: top + height / 2 };
    }, selector);

  it('while an answer streams, nothing moves unless the reader scrolls', async () => {
    const steps = ['a', 'b', 'c'].flatMap((name) => [
      shell(name, output),
      agent(`**Now ${name}**`),
    ]);
    const messages = conversation('m', [
      user('Go'),
      agent(longAnswer(5000)),
      ...steps,
      agent(longAnswer(1000)),
    ]);
    await page.open('about:blank');
    await page.evaluate((html) => {
      Object.assign(window, { ReactNativeWebView: { postMessage() {} } });
      document.write(html);
    }, createChatHtml());
    await send({
      type: 'init',
      theme: { isDark: false },
      messages,
      runPhase: 'streaming_text',
      initialScroll: { kind: 'bottom' },
    });
    // The page is ready when it has drawn the conversation and has scrolled to its end.
    const distanceToFirstStep = async () => (await boxOf('[data-tool-message-id="m-2"]')).y - 200;
    await expect.poll(distanceToFirstStep).toBeLessThan(0);
    await expect.poll(distance).toBeLessThan(2);
    const deltaY = Math.round(await distanceToFirstStep());
    const turn = { type: 'scroll', x: 300, y: 300, deltaX: 0, deltaY };
    await page.act({ type: 'wheel', actions: [turn] });
    // The page scrolls a moment after the wheel has turned.
    await expect.poll(distanceToFirstStep).toBeCloseTo(0, 0);
    await page.evaluate(
      (note, msgId, text) => {
        Object.assign(window, { painted: new Function(`return (${note})()`)() });
        let length = 0;
        setInterval(() => {
          const token = text.slice(length, length + 1000);
          length += token.length;
          const data = { type: 'streamToken', msgId, token };
          if (token) dispatchEvent(new MessageEvent('message', { data }));
        }, 60);
      },
      String(recordFrames),
      messages.at(-1)?.id,
      longAnswer(100_000),
    );
    const movements = async () =>
      movementsIn(
        await page.evaluate(() =>
          (window as unknown as { painted: ReturnType<typeof recordFrames> }).painted.splice(0),
        ),
      );
    await pause(300);
    await movements();
    const words = await boxOf('[data-id="m-5"] strong');
    await mouse(to(words.left, words.y), down, to(words.left + 10, words.y));
    await pause(400);
    await mouse(to(words.right, words.y), up);
    await pause(400);
    expect(await page.evaluate(() => String(getSelection()))).toBe('Now b');
    for (const id of ['m-6', 'm-4', 'm-2']) {
      const title = await boxOf(`[data-tool-message-id="${id}"] > summary`);
      await mouse(to(title.left + 20, title.y), down, up);
      await pause(400);
      expect((await movements()).filter((movement) => movement <= `${id}:~`)).toEqual([]);
    }
    expect(await distance()).toBeGreaterThan(2000);

    await send({ type: 'scrollToBottom' });
    await pause(1000);
    await expect.poll(distance).toBeLessThan(2);
  });
});
