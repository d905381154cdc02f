import { createPreference } from '@/storage/documents/preference';

export const { load: loadVoiceChiefSubtitlePreference, choose: saveVoiceChiefSubtitlePreference } =
  createPreference('vantorel:voice-chief:subtitles', (stored) => stored !== 'false');
