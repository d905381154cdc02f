import { pageText } from '@/chat-page/page/texts';
import { WORKER_EVENTS, type WorkerEventKind } from '@/model/message/workerEvents';
import { escapeHtml } from '@/model/text/escapeHtml';

export interface ParsedWorkerCard {
  href: string;
  label: string;
  title: string;
  kind: WorkerEventKind;
  /** The report's text as one plain line; may be empty. */
  preview: string;
}

const REPORT =
  /^\[((?:\\[\s\S]|[^\]\\])+)\]\((vantorel:\/\/session\/sess_worker_[\w-]+)\)([\s\S]*)$/;

/** A preview is made from only this many characters, because the patterns are slow with a long report. */
const PREVIEW_SOURCE_LENGTH = 1000;

const CIRCLE = '<circle cx="12" cy="12" r="9"/>';
const ICONS: Record<WorkerEventKind, string> = {
  created: `${CIRCLE}<path d="M12 8.5v7M8.5 12h7"/>`,
  completed: `${CIRCLE}<path d="m8.2 12.3 2.6 2.6 5-5.4"/>`,
  progress: `${CIRCLE}<path d="M12 7.5V12l3 2"/>`,
  message:
    '<path d="M6.5 4.5h11a3 3 0 0 1 3 3v7a3 3 0 0 1-3 3H11L7 20.5v-3h-.5a3 3 0 0 1-3-3v-7a3 3 0 0 1 3-3zM8 9.3h8M8 12.7h5"/>',
  failed: `${CIRCLE}<path d="M12 7.8v5M12 16v.2"/>`,
  stopped: `${CIRCLE}<rect x="9" y="9" width="6" height="6" rx="1"/>`,
};

/** Reads "[Agent 完成 · title](vantorel://session/sess_worker_…) text"; null for any other message. */
export function parseWorkerCard(content: string): ParsedWorkerCard | null {
  const [, heading, href, body = ''] = REPORT.exec(content.trim()) ?? [];
  if (!heading || !href) return null;
  const [label = '', ...rest] = heading.replace(/\\([\\[\]])/g, '$1').split(' · ');
  const kind = WORKER_EVENTS.get(label);
  const title = rest.join(' · ').trim();
  return kind && title ? { href, label, title, kind, preview: plainLine(body) } : null;
}

export function workerCardHtml(
  { href, label, title, kind, preview }: ParsedWorkerCard,
  isWaiting: boolean,
): string {
  const line = (name: string, text: string) =>
    text && `<span class="worker-session-${name}">${escapeHtml(text)}</span>`;
  const detail = isWaiting ? line('waiting', pageText('approvalNeeded')) : line('preview', preview);
  return (
    `<a class="worker-session-card" data-worker-kind="${kind}" href="${escapeHtml(href)}">` +
    `<span class="worker-event-icon worker-event-${kind}" aria-hidden="true">${drawing(24, 1.4, ICONS[kind])}</span>` +
    `<span class="worker-card-body">${line('event', label)}${line('title', title)}${detail}</span>` +
    `<span class="worker-card-chevron" aria-hidden="true">${drawing(16, 1.3, '<path d="m6 3 5 5-5 5"/>')}</span></a>`
  );
}

function drawing(grid: number, strokeWidth: number, shapes: string): string {
  return `<svg viewBox="0 0 ${grid} ${grid}" fill="none" stroke="currentColor" stroke-width="${strokeWidth}" stroke-linecap="round" stroke-linejoin="round">${shapes}</svg>`;
}

function plainLine(markdown: string): string {
  return markdown
    .trimStart()
    .slice(0, PREVIEW_SOURCE_LENGTH)
    .replace(/^[ \t]*```.*$/gm, '')
    .replace(/!\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/\[([^\]]+)\]\([^)]*\)/g, '$1')
    .replace(/^[ \t]{0,3}(?:(?:#{1,6}|[-*+]|\d+[.)])[ \t]+|>[ \t]*)/gm, '')
    .replace(/(\*\*|__|~~)(.+?)\1/g, '$2')
    .replace(/(^|\s)([*_])(\S.*?)\2(?=[\s。，！？,.!?]|$)/g, '$1$3')
    .replace(/`([^`]+)`/g, '$1')
    .replace(/\s+/g, ' ')
    .trim();
}
