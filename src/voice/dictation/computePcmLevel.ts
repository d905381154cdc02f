const MOST_SAMPLES = 320;

/** How loud the beginning of a frame of 16-bit samples is, from 0 to 1. */
export function computePcmLevel(frame: Uint8Array): number {
  const samples = new DataView(frame.buffer, frame.byteOffset, frame.byteLength);
  const count = Math.min(Math.floor(frame.byteLength / 2), MOST_SAMPLES);
  if (count === 0) return 0;
  let squares = 0;
  for (let at = 0; at < count; at++) squares += samples.getInt16(2 * at, true) ** 2;
  return Math.min(1, (4 * Math.sqrt(squares / count)) / 32_768);
}
