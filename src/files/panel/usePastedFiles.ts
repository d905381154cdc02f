import { type RefObject, useEffect } from 'react';
import { extractClipboardImageFiles } from '@/model/message/clipboardImages';
import { contentsOf, type FileDrop } from '@/platform/fileDrop';
import { useLatest } from '@/ui/useLatest';
import { type FileDropHandlers, passFiles } from './useDesktopFileDrop';

/** Whether the clipboard's text is only a list of the copied files. Finder adds such a list. */
function containsOnlyNames(text: string, { files, folders }: FileDrop): boolean {
  const names = new Set([...files, ...folders].map(({ name }) => name.normalize()));
  return text
    .trim()
    .split(/[\r\n]+/)
    .every((line) => names.has(line.normalize()));
}

/**
 * The files in the clipboard, or none if it also has a text other than their names: programs that copy a
 * table or formatted text add a picture of it, but the person wants to paste the text.
 */
export function pastedFiles(clipboard: DataTransfer | null): FileDrop {
  const nothing = { files: [], folders: [] };
  if (!clipboard) return nothing;
  const pasted = contentsOf(clipboard);
  const text = clipboard.getData('text/plain');
  if (text && !containsOnlyNames(text, pasted)) return nothing;
  const others = pasted.files.filter(({ type }) => !type.startsWith('image/'));
  return { ...pasted, files: [...extractClipboardImageFiles(clipboard), ...others] };
}

/** Passes files that are pasted into a text field to the same handlers as dropped files. */
export function usePastedFiles(field: RefObject<object | null>, handlers: FileDropHandlers): void {
  const latest = useLatest(handlers);
  useEffect(() => {
    // React Native's text fields don't report a paste, so the browser's event is used.
    const element = field.current as HTMLElement | null;
    function paste(event: ClipboardEvent): void {
      const pasted = pastedFiles(event.clipboardData);
      if (pasted.files.length + pasted.folders.length === 0) return;
      event.preventDefault();
      passFiles(pasted, latest());
    }
    element?.addEventListener('paste', paste);
    return () => element?.removeEventListener('paste', paste);
  }, [field, latest]);
}
