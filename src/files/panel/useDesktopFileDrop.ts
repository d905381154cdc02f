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

/** Folders are ignored if there is no handler for them. */
export function passFiles({ files, folders }: FileDrop, handlers: FileDropHandlers): void {
  if (files.length > 0) handlers.onFiles(files);
  if (folders.length > 0) handlers.onDirectories?.(folders);
}

type Target = RefObject<object | null>;

/** Registers a view that takes dropped files, until the returned function is called. Null on the phone. */
export const FileDropWatcher = createContext<
  ((target: Target | undefined, handlers: () => FileDropHandlers) => () => void) | null
>(null);

/** Calls the handlers when something is dropped on the target. On the phone nothing can be dropped. */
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
