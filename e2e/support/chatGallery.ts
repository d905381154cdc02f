import type { Frame, Page } from 'playwright-core';
import type { ChatWebViewProps } from '@/chat-page/chatWebViewProps';
import type {} from '@/workbench/chat/remoteControl';

export const chatGalleryPath = (switches: string) => `/workbench/chat?bare=1&lang=en&${switches}`;

/** The conversation page's frame, once it has drawn a conversation. */
export async function chatFrame(page: Page): Promise<Frame> {
  // By its content: the list of frames still has a replaced one for a moment.
  const drawn = page.frameLocator('iframe').locator('.chat-virtual-window');
  const frame = await (await drawn.elementHandle())?.ownerFrame();
  if (!frame) throw new Error('The conversation page is gone.');
  return frame;
}

let lastToken = 0;

/** Gives the host new inputs, and waits until the page confirms that it has drawn them. */
export async function show(page: Page, inputs: Partial<ChatWebViewProps> = {}): Promise<void> {
  const presentationToken = `shown-${++lastToken}`;
  await page.evaluate(
    (text) => chatGallery.set(JSON.parse(text)),
    JSON.stringify({ ...inputs, presentationToken }),
  );
  await page.waitForFunction(
    (token) => chatGallery.calls.some(([, value]) => value === token),
    presentationToken,
  );
}

/** The arguments of every call so far of one of the screen's handlers. */
export const callsOf = (page: Page, handler: string): Promise<unknown[][]> =>
  page.evaluate(
    (wanted) => chatGallery.calls.flatMap(([name, ...values]) => (name === wanted ? [values] : [])),
    handler,
  );
