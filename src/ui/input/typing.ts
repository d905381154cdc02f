import { delay } from '@/model/async/delay';

/** After this time without a key press, the person counts as not typing. */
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
