import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import { audioDevice } from '@/platform/audio';
import { pcmToSamples } from './pcm';
import type { AudioDevice, AudioFailure, AudioOutput, PcmPlayer } from './types';

/** After a silence, the first chunk starts this many seconds late. The second chunk then has time to arrive. */
const LEAD = 0.06;
/**
 * A chunk that is scheduled less than this many seconds ahead could start late, and overlap with the next
 * one. So it is treated like a chunk after a silence.
 */
const TOO_CLOSE = 0.005;
/**
 * The most chunks that are scheduled at a time. With hundreds of them, the app would hang when a phone pauses
 * the output.
 */
const MOST_SCHEDULED = 100;

/** Players start and stop in order, so that one has released the device before the next one uses it. */
const turns = keyedQueue<AudioDevice>();

interface Chunk {
  responseId: string;
  samples: Float32Array<ArrayBuffer>;
  /** When the chunk starts, in seconds of the output's clock. */
  at: number;
  silence(): void;
}

export function createPcmPlayer(device = audioDevice): PcmPlayer {
  const completions = createEventBus<string>('pcm-player');
  const errors = createEventBus<AudioFailure>('pcm-player');
  let playing: { output: AudioOutput; sampleRate: number } | undefined;
  let isSilenced = false;
  /** The steps that wait until the output accepts more sound, in order. */
  let waiting: (() => void)[] = [];
  const sounding = new Set<Chunk>();
  const finished = new Set<string>();
  /** A second `finish` of this response is ignored, so that the response completes only once. */
  let lastCompleted: string | undefined;
  /**
   * When the scheduled sound ends, on the output's clock. Counted in samples: in seconds, rounding errors would
   * add up.
   */
  let end = 0;

  function completeIfPlayed(responseId: string) {
    if (!finished.has(responseId)) return;
    for (const chunk of sounding) if (chunk.responseId === responseId) return;
    finished.delete(responseId);
    lastCompleted = responseId;
    completions.publish(responseId);
  }

  function inTurn(step: () => void): void {
    waiting.push(step);
    proceed();
  }

  function proceed(): void {
    while (playing && !isSilenced && sounding.size < MOST_SCHEDULED) {
      const step = waiting.shift();
      if (!step) return;
      step();
    }
  }

  function play(responseId: string, samples: Float32Array<ArrayBuffer>): void {
    if (!playing || samples.length === 0) return;
    const { output, sampleRate } = playing;
    const now = output.now();
    if (end < (now + TOO_CLOSE) * sampleRate) end = Math.ceil((now + LEAD) * sampleRate);
    const at = end / sampleRate;
    const silence = output.play(samples, at, () => {
      sounding.delete(chunk);
      completeIfPlayed(responseId);
      proceed();
    });
    const chunk = { responseId, samples, at, silence };
    sounding.add(chunk);
    end += samples.length;
    if (responseId === lastCompleted) lastCompleted = undefined;
  }

  function finish(responseId: string): void {
    if (responseId === lastCompleted) return;
    finished.add(responseId);
    completeIfPlayed(responseId);
  }

  /** When another app takes the audio focus, the rest of the scheduled sound is kept and played later. */
  function setSilenced(next: boolean): void {
    isSilenced = next;
    if (playing && isSilenced) {
      const { output, sampleRate } = playing;
      const rest = [...sounding].map(({ responseId, samples, at, silence }) => {
        silence();
        const heard = Math.max(0, Math.round((output.now() - at) * sampleRate));
        // Keeps at least one sample, because a response completes only when its last sound ends.
        return () => play(responseId, samples.subarray(Math.min(heard, samples.length - 1)));
      });
      sounding.clear();
      waiting.unshift(...rest);
      end = 0;
    }
    proceed();
  }

  function flush() {
    for (const chunk of sounding) chunk.silence();
    sounding.clear();
    finished.clear();
    waiting = [];
    end = 0;
  }

  return {
    start: (sampleRate) =>
      turns.run(device, async () => {
        if (playing) return;
        const events = { failed: errors.publish, silenced: setSilenced };
        playing = { output: await device.openOutput(sampleRate, events), sampleRate };
        proceed();
      }),
    stop() {
      flush();
      return turns.run(device, async () => {
        const output = playing?.output;
        if (!output) return;
        // More sound may have arrived while this step waited for its turn.
        flush();
        playing = undefined;
        await output.close();
      });
    },
    enqueue: (responseId, bytes) => inTurn(() => play(responseId, pcmToSamples(bytes))),
    finish: (responseId) => inTurn(() => finish(responseId)),
    flush,
    setOutputRoute: (route) => turns.run(device, () => device.setOutputRoute(route)),
    onComplete: completions.subscribe,
    onError: errors.subscribe,
  };
}
