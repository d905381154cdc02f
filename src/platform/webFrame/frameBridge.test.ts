import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { picturesIn, type ToFrame, withBridge } from './frameBridge';

/** Runs the bridge without a page, and gives what the page's script would hear. */
async function heard(message: ToFrame): Promise<string> {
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

test('the page gets addresses of its own for its pictures, and every text as it was written', async () => {
  const url = 'blob:http://localhost/1';
  const content = `fetch("${url}") and {"previewData":"${url}"}`;
  const command = (address: string) =>
    JSON.stringify({ content, attachments: [{ previewData: address }], previewUrl: address });
  const text = command(url);
  expect(picturesIn(text)).toEqual([url]);
  const pictures = [{ url, blob: new Blob(['123']) }];
  expect(await heard({ text, pictures })).toBe(command('blob:null/3'));
});
