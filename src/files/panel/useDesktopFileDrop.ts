import { createContext, type RefObject, useContext, useEffect } from 'react';
import type { FileUploadSource } from '@/files/transfer/upload';
import type { FileDrop } from '@/platform/fileDrop';
import { useLatest } from '@/ui/useLatest';
import type { DroppedFolder } from './fileUploads';

export interface FileDropHandlers {
  onFiles(files: FileUploadSource[]): unknown;
  onDirectories?(folders: DroppedFolder[]): unknown;
  onError?(error: unknown): void;
}

/** Folders are left out where none are taken. */
export function handOver({ files, folders }: FileDrop, handlers: FileDropHandlers): void {
  if (files.length > 0) handlers.onFiles(files);
  if (folders.length > 0) handlers.onDirectories?.(folders);
}

type Target = RefObject<object | null>;

/** A surface with drag and drop gives its way to watch a view until the result is called. */
export const FileDropWatcher = createContext<
  ((target: Target | undefined, handlers: () => FileDropHandlers) => () => void) | null
>(null);

/** Hands over what is dropped on the target. The phone has no watcher, and so nothing is called. */
export function useDesktopFileDrop(
  onFiles: FileDropHandlers['onFiles'],
  enabled = true,
  { target, ...others }: Omit<FileDropHandlers, 'onFiles'> & { target?: Target } = {},
): void {
  const watch = useContext(FileDropWatcher);
  const handlers = useLatest({ onFiles, ...others });
  useEffect(
    () => (enabled ? watch?.(target, handlers) : undefined),
    [enabled, watch, target, handlers],
  );
}
