import { decodeHtmlEntity } from '@/files/preview/decodeHtmlEntity';

export interface HighlightSegment {
  text: string;
  /** The kind of the innermost token around the text. */
  token?: string;
}

const TAG = /(<span class="[^"]*">|<\/span>)/;

export function parseHighlightSegments(html: string): HighlightSegment[] {
  const segments: HighlightSegment[] = [];
  const open: string[] = [];
  for (const [index, part] of html.split(TAG).entries()) {
    if (index % 2 === 0) {
      if (part) segments.push({ text: decodeHtmlEntity(part), token: open.at(-1) });
    } else if (part === '</span>') open.pop();
    else open.push(/["\s]hljs-([^"\s]*)/.exec(part)?.[1] ?? '');
  }
  return segments;
}
