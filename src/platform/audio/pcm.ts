import type { CaptureOptions } from './types';

const FULL_SCALE = 32768;

/** Converts 16-bit samples to numbers from -1 to 1. An odd byte at the end is ignored. */
export function pcmToSamples(bytes: Uint8Array): Float32Array<ArrayBuffer> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const samples = new Float32Array(bytes.length >> 1);
  for (let i = 0; i < samples.length; i++) samples[i] = view.getInt16(2 * i, true) / FULL_SCALE;
  return samples;
}

/**
 * For a stream whose chunks may end in the middle of a sample. The returned function holds the first byte of
 * such a sample back, and puts it in front of the next chunk.
 */
export function createSampleAligner(): (chunk: Uint8Array) => Uint8Array {
  let oddByte: number | undefined;
  return (chunk) => {
    let bytes = chunk;
    if (oddByte !== undefined) {
      bytes = new Uint8Array(chunk.length + 1);
      bytes[0] = oddByte;
      bytes.set(chunk, 1);
    }
    oddByte = bytes.length % 2 ? bytes[bytes.length - 1] : undefined;
    return oddByte === undefined ? bytes : bytes.subarray(0, -1);
  };
}

/**
 * Converts a microphone's samples, which come in any number and rate, into frames with the given rate and
 * duration.
 */
export function createFramer(
  { sampleRate, frameDurationMs }: CaptureOptions,
  deliver: (frame: Uint8Array) => void,
): (samples: Float32Array, rate: number) => void {
  const frameBytes = 2 * Math.round((sampleRate * frameDurationMs) / 1000);
  let frame = new DataView(new ArrayBuffer(frameBytes));
  let filled = 0;

  function write(sample: number) {
    const value = Math.round(sample * FULL_SCALE);
    frame.setInt16(filled, Math.max(-FULL_SCALE, Math.min(FULL_SCALE - 1, value)), true);
    filled += 2;
    if (filled < frameBytes) return;
    const full = new Uint8Array(frame.buffer);
    frame = new DataView(new ArrayBuffer(frameBytes));
    filled = 0;
    deliver(full);
  }

  // Each new sample is the mean of the microphone's samples during its time. To avoid rounding errors, time
  // is counted in whole units: a sample of the microphone lasts `sampleRate` units, a new sample `rate`
  // units.
  let sum = 0;
  let covered = 0;
  return (samples, rate) => {
    for (const sample of samples) {
      let left = sampleRate;
      while (covered + left >= rate) {
        write((sum + sample * (rate - covered)) / rate);
        left -= rate - covered;
        sum = covered = 0;
      }
      sum += sample * left;
      covered += left;
    }
  };
}
