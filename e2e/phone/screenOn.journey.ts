import { expect, test } from 'vitest';
import { HOME } from '../../local-service/server';
import { hasSound } from '../../local-service/voice/sound';
import { addTalk } from '../support/conversation';
import { phones, platforms } from './phones';

const openPhone = phones();

const stored = {
  'vantorel:ai-data-consent:v1': JSON.stringify({ [HOME.userId]: { personal: 1, voice: 1 } }),
};

test.each(platforms)(
  '%s: the screen stays on during a dictation, but not during a call',
  async (platform) => {
    const phone = await openPhone(platform, {
      signedIn: true,
      language: 'en',
      stored,
      arrange: (control) => addTalk(control, 1),
    });
    await phone.press('root-tab-projects');
    await phone.press('call-start');
    await phone.until(() => phone.control.voiceSockets('/voice-chief/ws')[0]?.pcm.some(hasSound));
    expect(phone.keepsScreenOn()).toBe(false);
    await phone.press('call-hang-up');

    phone.openUrl('/chat/talk');
    const microphone = () => phone.find('composer-voice')[0]?.props.accessibilityLabel;
    for (const end of ['composer-voice-meter', 'background']) {
      await phone.until(() => microphone() === 'Voice input', 'the microphone');
      await phone.press('composer-voice');
      await phone.until(phone.keepsScreenOn, 'a screen that stays on');
      await phone.see('composer-voice-meter');
      if (end === 'background') phone.background();
      else await phone.press(end);
      await phone.until(() => !phone.keepsScreenOn(), `a screen that may sleep after ${end}`);
    }
  },
);
