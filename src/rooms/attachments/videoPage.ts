import { i18n } from '@/i18n/setup';
import { escapeHtml } from '@/model/text/escapeHtml';

/** All that the page ever says. */
export const VIDEO_FAILED = 'failed';

/** Plays one video. A frame hears nothing of a source that fails, so the page tells it. */
export const videoPage = (url: string): string => `<!doctype html>
<html lang="${i18n.language}"><head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; media-src https: ${escapeHtml(new URL(url).origin)}; img-src data:; style-src 'unsafe-inline'; script-src 'unsafe-inline'">
<style>html, body, video { display: block; width: 100%; height: 100%; margin: 0; background: #000; object-fit: contain }</style>
</head><body>
<video controls controlslist="nodownload" autoplay playsinline src="${escapeHtml(url)}" onerror="ReactNativeWebView.postMessage('${VIDEO_FAILED}')"></video>
</body></html>`;
