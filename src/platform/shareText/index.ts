import { copyText } from '@/platform/clipboard';
import type { ShareOutcome } from './types';

/** Hands a text to the system's share sheet. Fails when neither that nor the clipboard takes it. */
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
