import { type RefObject, useEffect } from 'react';
import { extractClipboardImageFiles } from '@/model/message/clipboardImages';
import { contentsOf, type FileDrop } from '@/platform/fileDrop';
import { useLatest } from '@/ui/useLatest';
import { type FileDropHandlers, handOver } from './useDesktopFileDrop';

/** Finder puts the names of copied files on the clipboard as a text. */
function isNamesAlone(text: string, { files, folders }: FileDrop): boolean {
  const names = new Set([...files, ...folders].map(({ name }) => name.normalize()));
  return text
    .trim()
    .split(/[\r\n]+/)
    .every((line) => names.has(line.normalize()));
}

/**
 * The files that a paste brings. A table or a formatted text carries a picture of itself along, so
 * whatever has a text of its own is pasted as text.
 */
export function pastedFiles(clipboard: DataTransfer | null): FileDrop {
  const nothing = { files: [], folders: [] };
  if (!clipboard) return nothing;
  const pasted = contentsOf(clipboard);
  const text = clipboard.getData('text/plain');
  if (text && !isNamesAlone(text, pasted)) return nothing;
  const others = pasted.files.filter(({ type }) => !type.startsWith('image/'));
  return { ...pasted, files: [...extractClipboardImageFiles(clipboard), ...others] };
}

/** Hands over the files that are pasted into a text field, as if they had been dropped there. */
export function usePastedFiles(field: RefObject<object | null>, handlers: FileDropHandlers): void {
  const latest = useLatest(handlers);
  useEffect(() => {
    // The field's own events do not tell of a paste.
    const element = field.current as HTMLElement | null;
    function paste(event: ClipboardEvent): void {
      const pasted = pastedFiles(event.clipboardData);
      if (pasted.files.length + pasted.folders.length === 0) return;
      event.preventDefault();
      handOver(pasted, latest());
    }
    element?.addEventListener('paste', paste);
    return () => element?.removeEventListener('paste', paste);
  }, [field, latest]);
}
