import { type RefObject, useEffect } from 'react';
import { useLatest } from '@/ui/useLatest';

/**
 * A field of one line joins the lines of what is pasted, and the link in an invitation would run
 * into the words after it. This hands on the text as it was copied.
 */
export function useWholePaste(
  field: RefObject<object | null>,
  onPaste: (text: string) => void,
): void {
  const latest = useLatest(onPaste);
  useEffect(() => {
    const input = field.current;
    if (!(input instanceof HTMLElement)) return;
    function paste(event: ClipboardEvent): void {
      const text = event.clipboardData?.getData('text') ?? '';
      if (!text.includes('\n')) return;
      event.preventDefault();
      latest()(text);
    }
    input.addEventListener('paste', paste);
    return () => input.removeEventListener('paste', paste);
  }, [field, latest]);
}
