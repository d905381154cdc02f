// All sound in this file is 16-bit signed little-endian, mono.

/** Sound below this level counts as silence. */
const QUIET = 0.005;

/** A tone with half the greatest volume. With 0 Hz, it is silence. */
export function tone(hz: number, ms: number, sampleRate: number): Buffer {
  const pcm = Buffer.alloc(2 * Math.round((ms * sampleRate) / 1000));
  for (let i = 0; i < pcm.length / 2; i++) {
    pcm.writeInt16LE(Math.round(16384 * Math.sin((2 * Math.PI * hz * i) / sampleRate)), 2 * i);
  }
  return pcm;
}

export const samplesOf = (pcm: Buffer): number[] =>
  Array.from({ length: pcm.length >> 1 }, (_, i) => pcm.readInt16LE(2 * i) / 32768);

export function hasSound(pcm: Buffer): boolean {
  const samples = samplesOf(pcm);
  return Math.sqrt(samples.reduce((sum, s) => sum + s * s, 0) / samples.length) > QUIET;
}

/**
 * The pitch of a tone, or 0 for silence. Counts how long the waves are, and takes the median, so that pauses
 * don't matter.
 */
export function pitchOf(samples: number[], sampleRate: number): number {
  const rises: number[] = [];
  samples.forEach((sample, i) => {
    const before = samples[i - 1] ?? 0;
    // A wave begins where the sound crosses zero, which may be between two samples.
    if (before < 0 && sample >= 0) rises.push(i - sample / (sample - before));
  });
  const periods = rises.slice(1).map((rise, i) => rise - (rises[i] ?? 0));
  const usual = periods.sort((a, b) => a - b)[periods.length >> 1];
  return usual ? sampleRate / usual : 0;
}
