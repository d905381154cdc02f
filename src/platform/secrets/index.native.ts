import * as SecureStore from 'expo-secure-store';

/**
 * Values are in the system's keychain. A value may have at most 2,048 bytes. A key may contain letters,
 * digits and "._-".
 */
const options: SecureStore.SecureStoreOptions = {
  // Can be read while the phone is locked, because a push notification can start the app then.
  keychainAccessible: SecureStore.AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY,
};

export const getItem = (key: string): Promise<string | null> =>
  SecureStore.getItemAsync(key, options);
export const setItem = (key: string, value: string): Promise<void> =>
  SecureStore.setItemAsync(key, value, options);
export const removeItem = (key: string): Promise<void> => SecureStore.deleteItemAsync(key, options);

export const isKeychain: boolean = true;
