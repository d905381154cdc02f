import jsQR from 'jsqr';
import { expect, it } from 'vitest';
import {
  createCaptureBrandQrSvg,
  getCaptureBrandHref,
  PUBLIC_HOST,
} from '@/chat-page/screenshot/captureBrand';

it.each([
  [' ', PUBLIC_HOST],
  ['http://a.example:8080/api', 'a.example:8080'],
  ['a.example', 'a.example'],
  ['HTTPS://not a host/path', 'not a host'],
])('the address %j is shared as the host %s', (address, host) => {
  expect(getCaptureBrandHref(address)).toBe(`https://${host}`);
});

it('draws a QR code that a scanner can read, with a white margin', () => {
  const text = 'https://a."b';
  const svg = createCaptureBrandQrSvg(text);
  expect(svg).toContain('viewBox="0 0 29 29"');
  expect(svg).toContain('aria-label="https://a.&quot;b"');

  const zoom = 4;
  const side = 29 * zoom;
  const pixels = Uint8ClampedArray.from({ length: side * side * 4 }, (_, index) => {
    const [x, y] = [(index >> 2) % side, (index >> 2) / side].map((at) => Math.floor(at / zoom));
    return svg.includes(`x="${x}" y="${y}"`) ? 0 : 255;
  });
  const found = jsQR(pixels, side, side);
  expect(found?.data).toBe(text);
  expect(found?.location.topLeftCorner.x).toBeCloseTo(4 * zoom, 0);
});
