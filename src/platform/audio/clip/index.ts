import { audioDevice } from '@/platform/audio';
import type { Clip, ClipRecorder } from './types';

function closeMicrophone(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

function recordFrom(stream: MediaStream): Clip {
  const recorder = new MediaRecorder(stream, { mimeType: 'audio/mp4' });
  const pieces: Blob[] = [];
  recorder.ondataavailable = ({ data }) => pieces.push(data);
  // The recording also stops when the microphone is disconnected. `finish` then returns the sound until then.
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve));
  recorder.start();
  const began = performance.now();
  const meter = meterOf(stream);

  function stop(): void {
    if (recorder.state !== 'inactive') recorder.stop();
    closeMicrophone(stream);
    meter?.close();
  }

  return {
    status: () => ({ durationMillis: performance.now() - began, metering: meter?.decibels() }),
    async finish() {
      stop();
      await stopped;
      return new Uint8Array(await new Blob(pieces).arrayBuffer());
    },
    discard: stop,
  };
}

/** Measures the volume. Returns undefined if Web Audio fails: the clip is recorded all the same. */
function meterOf(stream: MediaStream) {
  try {
    const context = new AudioContext();
    const analyser = context.createAnalyser();
    context.createMediaStreamSource(stream).connect(analyser);
    const samples = new Float32Array(analyser.fftSize);
    return {
      decibels(): number {
        analyser.getFloatTimeDomainData(samples);
        const squares = samples.reduce((sum, sample) => sum + sample ** 2, 0);
        return 10 * Math.log10(squares / samples.length);
      },
      close: () => void context.close().catch(() => {}),
    };
  } catch {
    return undefined;
  }
}

export const clipRecorder: ClipRecorder = {
  requestPermission: audioDevice.requestPermission,

  async record() {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    try {
      return recordFrom(stream);
    } catch (error) {
      closeMicrophone(stream);
      throw error;
    }
  },
};
