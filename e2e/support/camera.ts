import type { Page } from 'playwright-core';
import { toDataURL } from 'qrcode';

declare global {
  interface Window {
    holdUp(picture: string): void;
  }
}

/** Gives the page a camera that films a grey wall. Call it before the page loads. */
export async function installCamera(page: Page): Promise<void> {
  await page.addInitScript(() => {
    if (window !== top) return;
    const held = new Image();
    window.holdUp = (picture) => {
      held.src = picture;
    };
    navigator.mediaDevices.getUserMedia = async () => {
      const view = Object.assign(document.createElement('canvas'), { width: 480, height: 720 });
      const context = view.getContext('2d');
      setInterval(() => {
        if (!context) return;
        context.fillStyle = 'silver';
        context.fillRect(0, 0, view.width, view.height);
        if (held.naturalWidth) context.drawImage(held, 140, 190, 200, 200);
      }, 100);
      return view.captureStream();
    };
  });
}

/** Holds a QR code, or a picture of one, in front of the page's camera until the next call. */
export async function holdUp(page: Page, code: string | Buffer): Promise<void> {
  const picture = Buffer.isBuffer(code)
    ? `data:image/png;base64,${code.toString('base64')}`
    : await toDataURL(code, { width: 400 });
  await page.evaluate((address) => window.holdUp(address), picture);
}
