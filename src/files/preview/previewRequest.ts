import { lastSegment } from '@/model/text/fileName';

export interface PreviewFile {
  path: string;
  name: string;
  /** The lines to show in code, counted from 1. */
  line?: number;
  endLine?: number;
}

/** A file or folder that somebody wants shown. Each request is a new object, also for the same file. */
export interface FilePreviewRequest extends PreviewFile {
  id: number;
  kind?: 'folder';
}

/** The number of a line as it stands in a link or an address, or none. */
export function parsePositiveLine(value: unknown): number | undefined {
  const line = Number(value);
  return Number.isSafeInteger(line) && line > 0 ? line : undefined;
}

/** What the parameters of a link ask for. */
export const previewRequestOf = (
  asked: { path: string; name?: string; kind?: unknown; line?: unknown; endLine?: unknown },
  id: number,
): FilePreviewRequest => ({
  id,
  path: asked.path,
  name: asked.name || lastSegment(asked.path) || asked.path,
  ...(asked.kind === 'folder' && { kind: 'folder' }),
  line: parsePositiveLine(asked.line),
  endLine: parsePositiveLine(asked.endLine),
});
