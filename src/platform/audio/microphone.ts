import { keyedQueue } from '@/model/async/keyedQueue';
import { errorMessage } from '@/model/failure/errorMessage';
import type { AudioDevice, AudioFailure, CaptureOptions, MicrophoneEvents } from './types';

export interface MicrophoneHolder extends MicrophoneEvents {
  options: CaptureOptions;
}

export type Microphone = ReturnType<typeof createMicrophone>;

/**
 * Shares the device's microphone among several holders. The microphone opens for the first holder, and closes
 * when the last one has released it.
 */
export function createMicrophone(device: AudioDevice) {
  const holders = new Set<MicrophoneHolder>();
  const queue = keyedQueue();
  const inOrder = (step: () => Promise<void>) => queue.run('microphone', step);
  let capture: { voiceChat?: boolean; close(): Promise<void> } | undefined;

  async function close() {
    const closing = capture;
    capture = undefined;
    await closing?.close().catch(() => {});
  }

  function dropHolders(failure: AudioFailure) {
    const dropped = [...holders];
    holders.clear();
    for (const holder of dropped) holder.failed(failure);
  }

  async function open(options: CaptureOptions) {
    const opened = {
      voiceChat: options.voiceChat,
      close: await device.openMicrophone(options, {
        samples(samples, rate) {
          for (const holder of holders) holder.samples(samples, rate);
        },
        failed: (failure) =>
          void inOrder(async () => {
            if (capture !== opened) return;
            await close();
            dropHolders(failure);
          }).catch(() => {}),
      }),
    };
    capture = opened;
  }

  return {
    isAvailable: () => device.canCapture(),
    requestPermission: () => device.requestPermission(),

    hold: (holder: MicrophoneHolder) =>
      inOrder(async () => {
        if (!device.canCapture()) throw new Error('native_pcm_recorder_unavailable');
        // Only a microphone that was opened with `voiceChat` removes the echo. One that is open without it is
        // closed here, and opened again below.
        if (holder.options.voiceChat && !capture?.voiceChat) await close();
        holders.add(holder);
        try {
          if (!capture) await open(holder.options);
        } catch (error) {
          holders.delete(holder);
          // The other holders have lost the microphone, because it was closed above.
          dropHolders({ message: errorMessage(error) });
          throw error;
        }
      }),

    release: (holder: MicrophoneHolder) =>
      inOrder(async () => {
        holders.delete(holder);
        if (holders.size === 0) await close();
      }),
  };
}
