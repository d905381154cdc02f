import { expect, test } from 'vitest';
import { CONSENTED } from '../support/conversation';
import { lateAnswer, troubles } from '../support/lateAnswer';
import { phones, platforms } from './phones';

const openPhone = phones();

test.each(
  platforms.flatMap((platform) => troubles.map((trouble) => [platform, ...trouble] as const)),
)(
  '%s, %s: an hour after an agent has asked, the person presses the notification and answers',
  async (platform, _, trouble) => {
    const story = lateAnswer(trouble);
    const phone = await openPhone(platform, {
      signedIn: true,
      language: 'en',
      stored: CONSENTED,
      url: '/chat/talk',
      clockAhead: story.clockBefore,
      arrange: story.arrange,
    });
    const { control } = phone;
    await phone.type('chat-input', 'Tidy up');
    await phone.press('chat-send');
    await phone.see(/^Old\?$/);
    phone.background();
    await phone.until(() => phone.openSockets().length === 0);

    await story.letHourPass(control);
    await phone.restart({
      notification: { id: 'n1', data: { sessionId: 'talk' } },
      clockAhead: story.clockAfter,
    });
    await phone.until(() => {
      expect(phone.find(/^Old\?$/)).toEqual([]);
      return phone.find(/^New\?$/).length > 0;
    }, 'the question');
    await phone.press('acp-permission-allow_once');
    await phone.until(() => phone.find('acp-permission-notice').length === 0, 'the end');
    expect(story.answers(control)).toEqual(['reject_once', 'allow_once']);
  },
);
