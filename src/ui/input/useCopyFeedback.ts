import { type CopyStatus, createCopyFeedback } from '@/model/screen/copyFeedback';
import { copyText } from '@/platform/clipboard';
import { useModel } from '@/ui/useModel';

/** So long a button says "copied" before it offers to copy again. */
export const COPIED_FOR_MS = 1500;

/** How the last copy of this text went, and the copying. "copied" stays, unless a time is given. */
export function useCopyFeedback(text: string, copiedForMs?: number): [CopyStatus, () => void] {
  const [status, { copy }] = useModel(
    () => createCopyFeedback(text, copyText, copiedForMs),
    [text, copiedForMs],
  );
  return [status, copy];
}
