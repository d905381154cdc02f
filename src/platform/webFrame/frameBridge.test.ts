import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { withBridge } from './frameBridge';

/** Runs the bridge without a page, and gives what the page's script would hear. */
async function heard(text: string): Promise<string> {
  const [, script = ''] = /<script>([\s\S]*)<\/script>/.exec(withBridge('')) ?? [];
  return new Promise((resolve) => {
    runInNewContext(script, {
      window: {},
      parent: {
        postMessage: (_: unknown, __: unknown, [app]: MessagePort[]) => app?.postMessage({ text }),
      },
      addEventListener() {},
      dispatchEvent: ({ data }: MessageEvent<string>) => resolve(data),
      MessageChannel,
      MessageEvent,
    });
  });
}

test('the page gets other addresses for its pictures, and every text as it was written', async () => {
  const url = 'blob:http://localhost/1';
  const content = `fetch("${url}") and {"previewData":"${url}"}`;
  const command = (address: string) =>
    JSON.stringify({ content, attachments: [{ previewData: address }], previewUrl: address });
  expect(await heard(command(url))).toBe(command(`data:image/blob,${url}`));
});
