/** A browser has no keychain, so secrets are in its normal storage. */
export { getItem, removeItem, setItem } from '@/platform/keyValue';

/** Whether values are in the system's keychain, which limits their size. */
export const isKeychain: boolean = false;
