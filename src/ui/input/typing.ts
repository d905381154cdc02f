import { delay } from '@/model/async/delay';

/** How long after the last key press a person counts as typing. */
const REST_MS = 700;

let typedAt = Number.NEGATIVE_INFINITY;

export function noteTyping(): void {
  typedAt = performance.now();
}

/**
 * Resolves when the person is not typing. Wait for this before showing a question, or the next key press
 * might answer it.
 */
export async function whenNobodyTypes(): Promise<void> {
  for (let now = performance.now(); now < typedAt + REST_MS; now = performance.now()) {
    await delay(typedAt + REST_MS - now);
  }
}
