/** A browser has no keychain of its own; the plain store is what it offers. */
export { getItem, removeItem, setItem } from '@/platform/keyValue';

/** Whether values lie in the system's keychain, with its limit on their size. */
export const isKeychain: boolean = false;
