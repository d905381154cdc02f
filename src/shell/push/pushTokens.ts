import { delay } from '@/model/async/delay';
import { errorMessage } from '@/model/failure/errorMessage';
import { jpush, systemPush } from '@/platform/push';
import { changeAccount } from '@/service/http/httpClient';
import { JPUSH_APP_KEY, PUSH_PROJECT_ID } from '@/service/settings';

const JPUSH_POLL_MS = 800;
const JPUSH_POLLS = 8;

/**
 * Registers the phone's token for a push channel (`provider`): JPush or the system's own. With null, the
 * service sends nothing through this channel.
 */
export async function registerProvider(
  provider: string,
  platform: string,
  pushToken: string | null,
): Promise<void> {
  await changeAccount(
    (send) => send('POST /devices/push-token', {}, { provider, platform, pushToken }),
    'repeatable',
  );
}

export const requestNativePushPermission = (): Promise<boolean> =>
  systemPush.requestPermission().catch(() => false);

export const getSystemPushToken = (): Promise<string | null> =>
  systemPush.getToken(PUSH_PROJECT_ID || undefined).catch((error) => {
    console.warn('[push] no push token', errorMessage(error));
    return null;
  });

/**
 * Starts JPush and returns the id under which JPush has registered the phone, or null if there is none
 * after some seconds.
 */
export async function registerJPushToken(): Promise<string | null> {
  if (!jpush || !JPUSH_APP_KEY) return null;
  try {
    jpush.start({ appKey: JPUSH_APP_KEY, channel: 'official', production: true });
    for (let poll = 0; poll < JPUSH_POLLS; poll += 1) {
      await delay(JPUSH_POLL_MS);
      // A request that is never answered counts as an empty answer.
      const id = await Promise.race([jpush.getRegistrationId(), delay(JPUSH_POLL_MS)]);
      if (id?.trim()) return id.trim();
    }
  } catch (error) {
    console.warn('[push] jpush is not available', errorMessage(error));
  }
  return null;
}
