import { lastSegment } from '@/model/text/fileName';

export interface PreviewFile {
  path: string;
  name: string;
  /** The lines to show in code, counted from 1. */
  line?: number;
  endLine?: number;
}

/** A request to show a file or a folder. Each request is a new object, even for the same file. */
export interface FilePreviewRequest extends PreviewFile {
  id: number;
  kind?: 'folder';
}

export function parsePositiveLine(value: unknown): number | undefined {
  const line = Number(value);
  return Number.isSafeInteger(line) && line > 0 ? line : undefined;
}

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
