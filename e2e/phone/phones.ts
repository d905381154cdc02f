import { type Browser, chromium } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect } from 'vitest';
import { chromiumPath } from '../support/app';
import { openPhone } from './openPhone';
import type { Phone, PhoneOpening, PhonePlatform } from './phone';

export const platforms: PhonePlatform[] = ['android', 'ios'];

/**
 * Phones for the tests of one file. Each runs the release bundle of its platform. A test fails at its
 * end if one of its phones has recorded a fault.
 *
 *     const openPhone = phones();
 *
 *     test.each(platforms)('%s: a message is sent', async (platform) => {
 *       const phone = await openPhone(platform, { signedIn: true, demo: true, url: '/chat/sess_login' });
 *       await phone.type('chat-input', '你好');
 *       await phone.press('chat-send');
 *       (await phone.alert()).press('同意并连接');
 *       await (await phone.webPage()).getByText('你好').waitFor();
 *     });
 */
export function phones(): (platform: PhonePlatform, opening?: PhoneOpening) => Promise<Phone> {
  let browser: Browser;
  const open: Phone[] = [];
  beforeAll(async () => {
    browser = await chromium.launch({
      executablePath: chromiumPath,
      // The app's web pages may read files in their own folder.
      args: ['--allow-file-access-from-files'],
    });
  });
  afterEach(async () => {
    const faults = open.flatMap((phone) => phone.takeFaults());
    for (const phone of open.splice(0).reverse()) await phone.close();
    expect(faults.join('\n\n')).toBe('');
  });
  afterAll(() => browser?.close());

  return async (platform, opening) => {
    const phone = await openPhone(platform, browser, opening);
    open.push(phone);
    return phone;
  };
}
