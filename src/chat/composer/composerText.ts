import { withoutHiddenLetters } from '@/model/text/withoutHiddenLetters';

export const COMPOSER_MAX_LENGTH = 4000;

export const hasSendableComposerContent = (text: string, attachmentCount: number): boolean =>
  withoutHiddenLetters(text).trim() !== '' || attachmentCount > 0;

/**
 * Decides what to do with a text that the input reports. After the input was emptied by a send, it may
 * report the sent text once more. `pendingClearedValue` is the sent text until the input reports something
 * new.
 */
export function resolveComposerInputChange(change: {
  nextValue: string;
  pendingClearedValue?: string | null;
}): 'accept' | 'ignore-stale-replay' | 'keep-clear-guard' {
  const { nextValue, pendingClearedValue } = change;
  if (!pendingClearedValue) return 'accept';
  if (nextValue === pendingClearedValue) return 'ignore-stale-replay';
  return nextValue === '' ? 'keep-clear-guard' : 'accept';
}

/** Adds the invocation of a capability to the end of the draft, with a space before and after it. */
export function appendCapabilityInvocation(draft: string, invocation: string): string {
  return `${draft}${/\S$/.test(draft) ? ' ' : ''}${invocation} `;
}
