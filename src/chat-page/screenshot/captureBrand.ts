import { create } from 'qrcode';
import { brandHost } from '@/chat-page/page/brandHost';
import { escapeHtml } from '@/model/text/escapeHtml';
import { PUBLIC_SITE_URL } from '@/service/settings';

export const PUBLIC_HOST = brandHost(PUBLIC_SITE_URL, '');

/** The width of the white margin that scanners need, in squares of the code. */
const QUIET_ZONE = 4;

export function normalizeCaptureBrandUrl(text: string): string {
  return brandHost(text, PUBLIC_HOST);
}

export function getCaptureBrandHref(serviceUrl: string): string {
  return `https://${normalizeCaptureBrandUrl(serviceUrl)}`;
}

/** Dark on white in both themes, because scanners need this. The page's style sheet sets the size. */
export function createCaptureBrandQrSvg(text: string): string {
  const { size, data } = create(text, { errorCorrectionLevel: 'M' }).modules;
  const side = size + 2 * QUIET_ZONE;
  const squares = Array.from(data, (isDark, index) => {
    const x = (index % size) + QUIET_ZONE;
    const y = Math.floor(index / size) + QUIET_ZONE;
    return isDark ? `<rect x="${x}" y="${y}" width="1" height="1" fill="#111"/>` : '';
  });
  return (
    `<svg class="capture-brand-qr" viewBox="0 0 ${side} ${side}" xmlns="http://www.w3.org/2000/svg" aria-label="${escapeHtml(text)}">` +
    `<rect width="${side}" height="${side}" fill="#fff"/>${squares.join('')}</svg>`
  );
}
