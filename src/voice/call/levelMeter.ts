import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { pcmToSamples } from '@/platform/audio/pcm';

export const METER_INTERVAL_MS = 120;

/** The loudness from 0 to 1, on a scale on which quiet speech is still visible. */
export function estimatePcm16Level(bytes: Uint8Array): number {
  const samples = pcmToSamples(bytes);
  if (samples.length === 0) return 0;
  const rms = Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length);
  return Math.min(1, Math.sqrt(rms) * 1.7);
}

/** The meter has a store of its own, so that a new level redraws only the bars that show it. */
export function createLevelMeter() {
  const store = createStore(() => ({ meterLevel: 0 }));
  let isOn = false;
  let shownAt = -Infinity;
  return {
    level: readable(store),
    /** Null means silence. */
    hear(bytes: Uint8Array | null) {
      if (!isOn || performance.now() - shownAt < METER_INTERVAL_MS) return;
      shownAt = performance.now();
      store.setState({ meterLevel: bytes ? estimatePcm16Level(bytes) : 0 });
    },
    turn(on: boolean) {
      isOn = on;
      shownAt = -Infinity;
      if (!on) store.setState({ meterLevel: 0 });
    },
  };
}
