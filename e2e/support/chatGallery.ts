import type { Frame, Page } from 'playwright-core';
import type { ChatWebViewProps } from '@/chat-page/chatWebViewProps';
// Declares the global `chatGallery`, with which a journey controls the workbench's page.
import type {} from '@/workbench/chat/remoteControl';

/** The workbench's page that shows a conversation without the chat screen around it. */
export const chatGalleryPath = (switches: string) => `/workbench/chat?bare=1&lang=en&${switches}`;

/** The frame of the conversation's page, after it has drawn a conversation. */
export async function chatFrame(page: Page): Promise<Frame> {
  // Looks for the frame by its content, because the page's list of frames may still contain one that was
  // replaced.
  const drawn = page.frameLocator('iframe').locator('.chat-virtual-window');
  const frame = await (await drawn.elementHandle())?.ownerFrame();
  if (!frame) throw new Error('The conversation page is gone.');
  return frame;
}

let lastToken = 0;

/** Passes new inputs to the chat page, and waits until the page confirms that it has drawn them. */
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

/** The arguments of all calls of one handler so far. */
export const callsOf = (page: Page, handler: string): Promise<unknown[][]> =>
  page.evaluate(
    (wanted) => chatGallery.calls.flatMap(([name, ...values]) => (name === wanted ? [values] : [])),
    handler,
  );
