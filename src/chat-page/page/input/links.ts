import { isLocalResourceHref } from '@/model/message/localResource';

const EXTERNAL_SCHEME = /^(?:https?|mailto|tel):/i;
const RUNNABLE_SCHEME = /^(?:javascript|vbscript|data|blob):/i;

/** Whether a link leads out of the app: web pages, mail and telephone. */
export function isExternalOpenHref(href: string | null | undefined): boolean {
  return !!href && !isLocalResourceHref(href) && EXTERNAL_SCHEME.test(href.trim());
}

/** The absolute address to open for a pressed link. Empty if the link does not lead out of the app. */
export function getOpenableExternalUrl(
  link: { href?: unknown } | null | undefined,
  href: string | null | undefined,
): string {
  if (!href || !isExternalOpenHref(href)) return '';
  return (typeof link?.href === 'string' && link.href) || href.trim();
}

/**
 * Whether a browser would run the link as a script, or open data as a page. Blanks and control characters
 * are ignored, since browsers skip them in a scheme.
 */
export function isRunnableHref(href: string): boolean {
  return RUNNABLE_SCHEME.test(href.replace(/[\s\u0000-\u001f\u007f-\u009f]/g, ''));
}
