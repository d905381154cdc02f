import { copyText } from '@/platform/clipboard';
import type { ShareOutcome } from './types';

/**
 * Opens the system's share sheet with a text. If that is not possible, copies the text. Throws an error if
 * that fails too.
 */
export async function shareText(text: string, title?: string): Promise<ShareOutcome> {
  if (navigator.share) {
    try {
      await navigator.share({ text, title });
      return 'shared';
    } catch (error) {
      if (error instanceof Error && error.name === 'AbortError') return 'cancelled';
    }
  }
  await copyText(text);
  return 'copied';
}
