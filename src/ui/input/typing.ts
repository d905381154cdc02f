import { delay } from '@/model/async/delay';

/** Whoever has not pressed a key for that long looks up. */
const REST_MS = 700;

let typedAt = Number.NEGATIVE_INFINITY;

export function noteTyping(): void {
  typedAt = performance.now();
}

/** A question that comes up under somebody's fingers would take their next keys for its answer. */
export async function whenNobodyTypes(): Promise<void> {
  for (let now = performance.now(); now < typedAt + REST_MS; now = performance.now()) {
    await delay(typedAt + REST_MS - now);
  }
}
