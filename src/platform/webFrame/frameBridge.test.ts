import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { picturesIn, type ToFrame, withBridge } from './frameBridge';

/** Runs the bridge without a page, and returns the text that the page's script would get. */
async function receivedText(message: ToFrame): Promise<string> {
  const [, script = ''] = /<script>([\s\S]*)<\/script>/.exec(withBridge('')) ?? [];
  return new Promise((resolve) => {
    runInNewContext(script, {
      window: {},
      parent: {
        postMessage: (_: unknown, __: unknown, [app]: MessagePort[]) => app?.postMessage(message),
      },
      addEventListener() {},
      dispatchEvent: ({ data }: MessageEvent<string>) => resolve(data),
      URL: { createObjectURL: ({ size }: Blob) => `blob:null/${size}` },
      MessageChannel,
      MessageEvent,
    });
  });
}

test('in a text for the page, the addresses of pictures are replaced, and everything else is unchanged', async () => {
  const url = 'blob:http://localhost/1';
  const content = `fetch("${url}") and {"previewData":"${url}"}`;
  const command = (address: string) =>
    JSON.stringify({ content, attachments: [{ previewData: address }], previewUrl: address });
  const text = command(url);
  expect(picturesIn(text)).toEqual([url]);
  const pictures = [{ url, blob: new Blob(['123']) }];
  expect(await receivedText({ text, pictures })).toBe(command('blob:null/3'));
});
