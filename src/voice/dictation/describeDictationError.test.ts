import { expect, test } from 'vitest';
import { en } from '@/i18n/en';
import { i18n } from '@/i18n/setup';
import { LOST_CONNECTION } from './asrClient';
import { describeDictationError } from './describeDictationError';

test.each([
  ['Speech quota used up', 'Speech quota used up'],
  ['quota_exceeded', en.voice_asr_failed],
  ['voice_microphone_lost', en.voice_microphone_lost],
  [LOST_CONNECTION, ''],
])('the error %j is shown as %j', async (error, text) => {
  await i18n.changeLanguage('en');
  expect(describeDictationError(error)).toBe(text);
});
