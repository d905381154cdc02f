import { type CopyStatus, createCopyFeedback } from '@/model/screen/copyFeedback';
import { copyText } from '@/platform/clipboard';
import { getDesktopControlBridge } from '@/platform/desktopHost/bridge';
import { useModel } from '@/ui/useModel';

const COPIED_FOR_MS = 1500;

/** By the host, where it offers a clipboard. Fails when the text was not taken. */
async function copyOnDesktop(text: string): Promise<void> {
  const clipboard = getDesktopControlBridge()?.clipboard;
  if (!clipboard) return copyText(text);
  if (!(await clipboard.writeText(text))) throw new Error('The clipboard took nothing.');
}

/** How the last copy of this text went, and the copying. */
export function useDesktopCopy(text: string): [CopyStatus, () => void] {
  const [status, { copy }] = useModel(
    () => createCopyFeedback(text, copyOnDesktop, COPIED_FOR_MS),
    [text],
  );
  return [status, copy];
}
