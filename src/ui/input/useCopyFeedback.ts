import { type CopyStatus, createCopyFeedback } from '@/model/screen/copyFeedback';
import { copyText } from '@/platform/clipboard';
import { useModel } from '@/ui/useModel';

/** How the last copy of this text went, and the copying. "copied" stays, unless a time is given. */
export function useCopyFeedback(text: string, copiedForMs?: number): [CopyStatus, () => void] {
  const [status, { copy }] = useModel(
    () => createCopyFeedback(text, copyText, copiedForMs),
    [text, copiedForMs],
  );
  return [status, copy];
}
