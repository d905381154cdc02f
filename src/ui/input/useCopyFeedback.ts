import { type CopyStatus, createCopyFeedback } from '@/model/screen/copyFeedback';
import { copyText } from '@/platform/clipboard';
import { useModel } from '@/ui/useModel';

/** How long a button says "copied" before it offers to copy again. */
export const COPIED_FOR_MS = 1500;

/**
 * Returns the status of the last copy of this text, and a function that copies the text. The status "copied"
 * ends after `copiedForMs`, or stays if this time is not given.
 */
export function useCopyFeedback(text: string, copiedForMs?: number): [CopyStatus, () => void] {
  const [status, { copy }] = useModel(
    () => createCopyFeedback(text, copyText, copiedForMs),
    [text, copiedForMs],
  );
  return [status, copy];
}
