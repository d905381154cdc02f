import { browserFileSource, documentSource } from '@/chat/uploads/uploadSources';
import type { ChatUploadSource } from '@/chat/uploads/uploadTask';
import { extractClipboardImageFiles } from '@/model/message/clipboardImages';

/**
 * The files that a paste brings. A table or a formatted text carries a picture of itself along, so
 * whatever has a text is pasted as text.
 */
export function pastedFiles(
  clipboard: Pick<DataTransfer, 'items' | 'types'> | null,
): ChatUploadSource[] {
  if (!clipboard || clipboard.types.includes('text/plain')) return [];
  const others = Array.from(clipboard.items)
    .filter(({ kind, type }) => kind === 'file' && !type.startsWith('image/'))
    .flatMap((item) => item.getAsFile() ?? [])
    .map(browserFileSource);
  return [...extractClipboardImageFiles(clipboard).map(documentSource), ...others];
}
