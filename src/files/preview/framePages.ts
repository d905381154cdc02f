import { i18n } from '@/i18n/setup';
import { escapeHtml } from '@/model/text/escapeHtml';

function page(parts: { policy: string; background: string; style: string; body: string }): string {
  return `<!doctype html>
<html lang="${i18n.language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=5">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; ${parts.policy}; style-src 'unsafe-inline'">
<style>html, body { height: 100%; margin: 0; background: ${parts.background} } ${parts.style}</style>
${parts.body}`;
}

/**
 * A page with an SVG in an `img` element, where it can neither run scripts nor open links. `http:` is
 * allowed, because private services may use it.
 */
export const svgPage = (uri: string, background: string): string =>
  page({
    policy: 'img-src data: https: http:',
    background,
    style: 'img { display: block; width: 100%; height: 100%; object-fit: contain }',
    body: `<img alt="" src="${escapeHtml(uri)}">`,
  });

export const mediaPage = (kind: 'audio' | 'video', dataUrl: string, background: string): string =>
  page({
    policy: 'media-src data:; img-src data:',
    background,
    style: `body { display: flex; align-items: center; justify-content: center; box-sizing: border-box; padding: 16px }
audio { width: 100%; max-width: 520px }
video { width: 100%; max-height: 100%; border-radius: 12px; background: #000 }`,
    body: `<${kind} controls controlslist="nodownload" playsinline preload="metadata" src="${escapeHtml(dataUrl)}"></${kind}>`,
  });

/**
 * Shows an error if the viewer's script stops before it has drawn anything, as in a web view that is too old.
 */
const SAY_FAILURE = `onerror = () => document.querySelector('section, p') ||
  (document.body.appendChild(document.createElement('p')).textContent = document.body.dataset.failure)`;

/** `viewer` is the script of pdf/viewer.ts. */
export const pdfPage = (
  dataUrl: string,
  viewer: string,
  { background, isDark, failure }: { background: string; isDark: boolean; failure: string },
): string =>
  page({
    policy: "script-src 'unsafe-inline' 'wasm-unsafe-eval'; img-src data: blob:; font-src data:",
    background,
    style: `html { color-scheme: ${isDark ? 'dark' : 'light'} }
body { display: flow-root; height: auto }
section { margin: 8px; overflow: hidden; background: #fff; box-shadow: 0 1px 3px #0003 }
body:not(:has(section, p))::before { content: ''; display: block; width: 16px; height: 16px; margin: 45vh auto 0;
  border: 2px solid #8884; border-top-color: #888; border-radius: 50%; animation: turn .8s linear infinite }
@keyframes turn { to { rotate: 1turn } }
section > canvas { display: block; width: 100% }
p { margin: 40vh 24px 0; color: #888; font: 15px sans-serif; text-align: center }`,
    body: `<body data-failure="${escapeHtml(failure)}">
<template>${escapeHtml(dataUrl.slice(dataUrl.indexOf(',') + 1))}</template>
<script>${SAY_FAILURE}</script>
<script>${viewer}</script>`,
  });
