import { hasAiDataConsent } from '@/consent/aiDataConsent';
import { askAiDataConsent } from '@/consent/askAiDataConsent';
import { pickDocuments, pickMedia } from '@/platform/pickers';
import {
  buildNativeRoomPickedMedia,
  buildRoomPickedDocument,
} from '@/rooms/attachments/roomAttachmentSource';
import { useAuthStore } from '@/service/sign-in/authStore';
import { deviceDictationPorts } from '@/voice/dictation/deviceDictationPorts';

/** The device's ports for `openRoomComposer`. */
export const deviceRoomPorts = {
  hasConsent: () => hasAiDataConsent(useAuthStore.getState().user?.id, 'room'),
  askConsent: () => askAiDataConsent('room'),
  dictation: deviceDictationPorts,
};

export const pickRoomFiles = async () => (await pickDocuments()).map(buildRoomPickedDocument);

export async function pickRoomMedia() {
  const picked = await pickMedia({ quality: 0.85 });
  const pickedAt = Date.now();
  return picked.map((item, index) => buildNativeRoomPickedMedia(item, pickedAt, index));
}
