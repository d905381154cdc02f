import { describeFailure } from '@/i18n/describeFailure';
import { i18n } from '@/i18n/setup';
import { LOST_CONNECTION } from './asrClient';

const OWN_TEXTS = [
  'voice_permission_denied',
  'voice_recording_failed',
  'voice_microphone_lost',
  'voice_ended_in_background',
  'voice_words_missed',
  'voice_processing_failed',
] as const;

/**
 * Says why no words are recognised. Empty for a lost connection, since the next connection recognises the
 * missing words.
 */
export function describeDictationError(error: string): string {
  if (!error || error === LOST_CONNECTION) return '';
  const key = OWN_TEXTS.find((own) => own === error);
  return key ? i18n.t(key) : describeFailure(error, i18n.t('voice_asr_failed'));
}
