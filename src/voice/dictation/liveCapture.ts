import { endAll } from '@/model/screen/whenever';
import type { PcmRecorder } from '@/platform/audio/types';
import type { Capture, CaptureOwner } from './capture';
import { computePcmLevel } from './computePcmLevel';
import { createRecognition, type RecognitionEvents, type RecognitionPorts } from './recognition';

const DURATION_MS = 200;

export interface LiveCapturePorts extends RecognitionPorts {
  createRecorder(): PcmRecorder;
}

type Owner = CaptureOwner & RecognitionEvents;

/** Streams the microphone to the speech recognition. Gives nothing where that cannot begin. */
export async function startLiveCapture(
  sessionId: string,
  owner: Owner,
  ports: LiveCapturePorts,
): Promise<Capture | undefined> {
  const recorder = await openMicrophone(owner, ports).catch(() => undefined);
  if (!recorder) return undefined;

  const recognition = createRecognition(sessionId, owner, ports);
  const began = performance.now();
  const clock = setInterval(
    () => owner.metered({ durationMillis: performance.now() - began }),
    DURATION_MS,
  );
  const closeMicrophone = endAll(
    () => void recorder.stop(),
    () => clearInterval(clock),
    recorder.onError(() => owner.failed('voice_microphone_lost')),
    recorder.onFrame((frame) => {
      recognition.hear(frame);
      owner.metered({ meterLevel: computePcmLevel(frame) });
    }),
  );
  if (!owner.isWanted() || !recognition.connect()) {
    closeMicrophone();
    return undefined;
  }

  return {
    isLive: true,
    async finish() {
      closeMicrophone();
      return { transcript: await recognition.finish() };
    },
    abandon: endAll(closeMicrophone, recognition.close),
  };
}

async function openMicrophone(owner: Owner, ports: LiveCapturePorts) {
  const recorder = ports.createRecorder();
  const mayStart = recorder.isAvailable() && (await recorder.requestPermission());
  if (!mayStart || !owner.isWanted()) return undefined;
  await recorder.start();
  return recorder;
}
