import type { AuthUser } from '@/model/account/authUser';
import { keyValue } from '@/platform/keyValue';
import type { KeyValueStore } from '@/platform/keyValue/types';
import * as secrets from '@/platform/secrets';
import { retryStorage } from '@/service/http/retryStorage';

interface AuthRecord {
  token: string | null;
  refreshToken: string | null;
  user: AuthUser | null;
}

type StoredTokens = Omit<AuthRecord, 'user'> & { userId: string | null };

/**
 * Keeps the tokens of a sign-in in the keychain, and its user record in the plain store, because that may
 * be too large for the keychain. The tokens are stored with their user's id. If the app ends between the
 * two writes, the id does not match the user record, and nobody is signed in.
 *
 * Earlier versions of the app kept the whole record in the plain store, under the same key. Its tokens
 * are used until newer ones are in the keychain. Its user is used until the new user record is written,
 * which a full disk may delay.
 */
export function createKeychainAuthStorage(
  keychain: KeyValueStore,
  documents: KeyValueStore,
): KeyValueStore {
  const userKey = (key: string) => `${key}:user`;

  /**
   * SQLite leaves the text of a deleted value in its file. So the text is first overwritten with spaces
   * of the same length.
   */
  async function removeEarlierRecord(key: string): Promise<void> {
    const text = await documents.getItem(key);
    if (!text) return;
    await documents.setItem(key, text.replace(/[!-~]/g, ' '));
    await documents.removeItem(key);
  }

  return {
    async getItem(key) {
      const tokensText = await keychain.getItem(key);
      const earlierText = await documents.getItem(key);
      if (!tokensText) return earlierText;
      const { userId, ...tokens }: StoredTokens = JSON.parse(tokensText);
      const userText = await documents.getItem(userKey(key));
      const user: AuthUser | null = userText
        ? JSON.parse(userText)
        : (JSON.parse(earlierText || 'null')?.user ?? null);
      const isOneSignIn = userId === (user?.id ?? null);
      return isOneSignIn ? JSON.stringify({ ...tokens, user } satisfies AuthRecord) : null;
    },
    async setItem(key, text) {
      const { token, refreshToken, user }: AuthRecord = JSON.parse(text);
      const tokens: StoredTokens = { token, refreshToken, userId: user?.id ?? null };
      await keychain.setItem(key, JSON.stringify(tokens));
      await documents.setItem(userKey(key), JSON.stringify(user));
      await removeEarlierRecord(key);
    },
    async removeItem(key) {
      // Without the tokens or the user record, nobody is signed in. So all removals begin at once, and a
      // locked keychain does not hold up the others.
      await Promise.all([
        keychain.removeItem(key),
        documents.removeItem(userKey(key)),
        documents.removeItem(key),
      ]);
    },
  };
}

/** A browser has no keychain: there the record stays whole in the plain store. */
export const authStorage: KeyValueStore = secrets.isKeychain
  ? createKeychainAuthStorage(secrets, keyValue)
  : keyValue;

const TRIAL_KEY = 'vantorel_auth_trial';
const TRIAL_SIZE = 8192;
const RETRY_PAUSES_MS = [10, 30];

/**
 * Fails when nothing can be saved, as on a full disk. Called before each request that uses up a sign-in code: a sign-in that
 * cannot be stored is undone, and the person would need another code.
 */
export async function ensureCanSave(): Promise<void> {
  await retryStorage(() => keyValue.setItem(TRIAL_KEY, ' '.repeat(TRIAL_SIZE)), RETRY_PAUSES_MS);
  await keyValue.removeItem(TRIAL_KEY);
}
