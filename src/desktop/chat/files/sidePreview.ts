import type { PreviewParams } from '@/chat/files/chatPreviewActions';
import type { FilePreviewRequest } from '@/files/panel/filePanelModel';

function positiveInteger(text: string | undefined): number | undefined {
  const value = Number(text);
  return Number.isInteger(value) && value > 0 ? value : undefined;
}

/** Asks the chat's files to show one. Each request has an id of its own, also for the same file. */
export function sidePreviewRequest(
  { path, name, kind, line, endLine }: PreviewParams,
  id: number,
): FilePreviewRequest {
  return {
    id,
    path,
    name: name || path.split(/[\\/]/).at(-1) || path,
    ...(kind === 'folder' && { kind }),
    line: positiveInteger(line),
    endLine: positiveInteger(endLine),
  };
}
