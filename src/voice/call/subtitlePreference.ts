import { getItem, setItem } from '@/platform/keyValue';

const KEY = 'vantorel:voice-chief:subtitles';

export const loadVoiceChiefSubtitlePreference = async (): Promise<boolean> =>
  (await getItem(KEY)) !== 'false';

export const saveVoiceChiefSubtitlePreference = (on: boolean): Promise<void> =>
  setItem(KEY, String(on));
