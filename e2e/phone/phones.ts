import type { Phone, PhoneOpening, PhonePlatform } from './phone';

export const platforms: PhonePlatform[] = ['android', 'ios'];

/**
 * Phones for the tests of one file. Each runs the release bundle of its platform; a test fails at its
 * end when one of its phones has seen a fault.
 *
 *     const openPhone = phones();
 *
 *     test.each(platforms)('%s: a message is sent', async (platform) => {
 *       const phone = await openPhone(platform, { signedIn: true, demo: true, url: '/chat/sess_login' });
 *       await phone.type('chat-input', '你好');
 *       await phone.press('chat-send');
 *       (await phone.alert()).press('同意');
 *       await (await phone.webPage()).getByText('你好').waitFor();
 *     });
 */
export function phones(): (platform: PhonePlatform, opening?: PhoneOpening) => Promise<Phone> {
  throw new Error('Not built yet.');
}
