import { askAiDataConsent } from '@/consent/askAiDataConsent';
import { clipRecorder } from '@/platform/audio/clip';
import { createPcmRecorder } from '@/platform/audio/pcmRecorder';
import { tellElsewhere } from '@/ui/status/tellElsewhere';
import { accountDictationPorts } from './accountDictationPorts';
import type { VoiceDraftPorts } from './voiceDraft';

export const deviceDictationPorts: VoiceDraftPorts = {
  ...accountDictationPorts,
  askConsent: () => askAiDataConsent('voice'),
  createRecorder: createPcmRecorder,
  clipRecorder,
  tellElsewhere,
};
