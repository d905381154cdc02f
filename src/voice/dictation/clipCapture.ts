import { endAll } from '@/model/screen/whenever';
import type { ClipRecorder } from '@/platform/audio/clip/types';
import type { Capture, CaptureOwner } from './capture';
import { beginListening } from './listeningDictations';
import { voiceMeterToLevel } from './transcriptRules';

const METERING_MS = 160;

/**
 * Records a clip that the service recognises afterwards. Returns undefined if the person does not allow the
 * microphone.
 */
export async function startClipCapture(
  owner: CaptureOwner,
  recorder: ClipRecorder,
): Promise<Capture | undefined> {
  if (!(await recorder.requestPermission()) || !owner.isWanted()) return undefined;
  const endListening = beginListening();
  const clip = await recorder.record().catch((error) => {
    endListening();
    throw error;
  });
  const meter = setInterval(() => {
    const { durationMillis, metering } = clip.status();
    owner.metered({ durationMillis, meterLevel: voiceMeterToLevel(metering) });
  }, METERING_MS);
  const closeMicrophone = endAll(endListening, () => clearInterval(meter));

  return {
    isLive: false,
    async finish() {
      closeMicrophone();
      return { clip: await clip.finish() };
    },
    abandon() {
      closeMicrophone();
      clip.discard();
    },
  };
}
