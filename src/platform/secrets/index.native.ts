import * as SecureStore from 'expo-secure-store';

/** The system's keychain. A value may have 2,048 bytes at most, a key letters, digits and "._-". */
const options: SecureStore.SecureStoreOptions = {
  // Readable while the phone is locked: a push can wake the app then.
  keychainAccessible: SecureStore.AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY,
};

export const getItem = (key: string): Promise<string | null> =>
  SecureStore.getItemAsync(key, options);
export const setItem = (key: string, value: string): Promise<void> =>
  SecureStore.setItemAsync(key, value, options);
export const removeItem = (key: string): Promise<void> => SecureStore.deleteItemAsync(key, options);

/** Whether values lie in the system's keychain, with its limit on their size. */
export const isKeychain: boolean = true;
