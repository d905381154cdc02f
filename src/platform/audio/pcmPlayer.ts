import { keyedQueue } from '@/model/async/keyedQueue';
import { createEventBus } from '@/model/screen/eventBus';
import { audioDevice } from '@/platform/audio';
import { pcmToSamples } from './pcm';
import type { AudioDevice, AudioFailure, AudioOutput, PcmPlayer } from './types';

/** After a silence, sound begins this many seconds late: room for the next chunk to be late too. */
const LEAD = 0.06;
/** What is scheduled closer than this may begin late, and would then overlap its successor. */
const TOO_CLOSE = 0.005;

/** A player that is closing must have put the device back before the next one takes it. */
const turns = keyedQueue<AudioDevice>();

export function createPcmPlayer(device = audioDevice): PcmPlayer {
  const completions = createEventBus<string>('pcm-player');
  const errors = createEventBus<AudioFailure>('pcm-player');
  let playing: { output: AudioOutput; sampleRate: number } | undefined;
  /** What was asked before the output was open, in order. */
  let waiting: (() => void)[] = [];
  const sounding = new Set<{ responseId: string; silence(): void }>();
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

  function enqueue(responseId: string, bytes: Uint8Array): void {
    if (!playing) return void waiting.push(() => enqueue(responseId, bytes));
    const samples = pcmToSamples(bytes);
    if (samples.length === 0) return;
    const { output, sampleRate } = playing;
    const now = output.now();
    if (end < (now + TOO_CLOSE) * sampleRate) end = Math.ceil((now + LEAD) * sampleRate);
    const chunk = {
      responseId,
      silence: output.play(samples, end / sampleRate, () => {
        sounding.delete(chunk);
        completeIfPlayed(responseId);
      }),
    };
    sounding.add(chunk);
    end += samples.length;
    if (responseId === lastCompleted) lastCompleted = undefined;
  }

  function finish(responseId: string): void {
    if (!playing) return void waiting.push(() => finish(responseId));
    if (responseId === lastCompleted) return;
    finished.add(responseId);
    completeIfPlayed(responseId);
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
        playing = { output: await device.openOutput(sampleRate, errors.publish), sampleRate };
        for (const step of waiting.splice(0)) step();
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
    enqueue,
    finish,
    flush,
    setOutputRoute: (route) => turns.run(device, () => device.setOutputRoute(route)),
    onComplete: completions.subscribe,
    onError: errors.subscribe,
  };
}
