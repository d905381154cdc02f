import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import { audioDevice } from '@/platform/audio';
import { pcmToSamples } from './pcm';
import type { AudioDevice, AudioFailure, AudioOutput, PcmPlayer } from './types';

/** After a silence, sound begins this many seconds late: room for the next chunk to be late too. */
const LEAD = 0.06;
/** What is scheduled closer than this may begin late, and would then overlap its successor. */
const TOO_CLOSE = 0.005;
/** Chunks at a time. A phone whose output stands still takes some hundreds, and then the app hangs. */
const MOST_SCHEDULED = 100;

/** A player that is closing must have put the device back before the next one takes it. */
const turns = keyedQueue<AudioDevice>();

interface Chunk {
  responseId: string;
  samples: Float32Array<ArrayBuffer>;
  /** In seconds of the output's clock. */
  at: number;
  silence(): void;
}

export function createPcmPlayer(device = audioDevice): PcmPlayer {
  const completions = createEventBus<string>('pcm-player');
  const errors = createEventBus<AudioFailure>('pcm-player');
  let playing: { output: AudioOutput; sampleRate: number } | undefined;
  let isSilenced = false;
  /** What was asked while the output had no room for it, in order. */
  let waiting: (() => void)[] = [];
  const sounding = new Set<Chunk>();
  const finished = new Set<string>();
  let lastCompleted: string | undefined;
  /** Where the scheduled sound ends. In samples: seconds would gather rounding errors. */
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

  /** What has not been heard to its end comes again when the sound is back. */
  function setSilenced(next: boolean): void {
    isSilenced = next;
    if (playing && isSilenced) {
      const { output, sampleRate } = playing;
      const rest = [...sounding].map(({ responseId, samples, at, silence }) => {
        silence();
        const heard = Math.max(0, Math.round((output.now() - at) * sampleRate));
        // At least one sample is left, whose end can complete the response.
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
