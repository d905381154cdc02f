import { createEventBus } from '@/model/screen/eventBus';
import { audioDevice } from '@/platform/audio';
import { createMicrophone, type Microphone, type MicrophoneHolder } from './microphone';
import { createFramer } from './pcm';
import type { AudioFailure, CaptureOptions, PcmRecorder } from './types';

export const DEFAULT_PCM_OPTIONS: CaptureOptions = { sampleRate: 16000, frameDurationMs: 40 };

const deviceMicrophone = createMicrophone(audioDevice);

/** Several recorders may run at once. Each of them gets all the sound, in frames as its options describe. */
export function createPcmRecorder(
  options = DEFAULT_PCM_OPTIONS,
  microphone: Microphone = deviceMicrophone,
): PcmRecorder {
  const frames = createEventBus<Uint8Array>('pcm-recorder');
  const errors = createEventBus<AudioFailure>('pcm-recorder');
  let running: { holder: MicrophoneHolder; started: Promise<void> } | undefined;

  function hold() {
    const isCurrent = () => running?.holder === holder;
    const holder: MicrophoneHolder = {
      options,
      samples: createFramer(options, (frame) => isCurrent() && frames.publish(frame)),
      failed(failure) {
        if (!isCurrent()) return;
        running = undefined;
        errors.publish(failure);
      },
    };
    const started = microphone.hold(holder).catch((error) => {
      if (isCurrent()) running = undefined;
      throw error;
    });
    return { holder, started };
  }

  return {
    isAvailable: microphone.isAvailable,
    requestPermission: microphone.requestPermission,
    start() {
      running ??= hold();
      return running.started;
    },
    async stop() {
      const holder = running?.holder;
      running = undefined;
      if (holder) await microphone.release(holder);
    },
    onFrame: frames.subscribe,
    onError: errors.subscribe,
  };
}
