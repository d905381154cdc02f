import { toMs } from '@/model/text/time';
import { getServerUrl } from '@/service/http/serverAddress';

export const isFutureTimestamp = (time: string): boolean => toMs(time) > Date.now();

/**
 * A signed address of the storage in its normal form, or null for one that must not be used. Plain
 * http passes only for the service's own origin, that of a service in a private network.
 */
export function usableStorageAddress(address: string, expiresAt: string): string | null {
  try {
    const url = new URL(address);
    const isOwnHttp = url.protocol === 'http:' && url.origin === new URL(getServerUrl()).origin;
    const isSafe = (url.protocol === 'https:' || isOwnHttp) && !url.username && !url.password;
    return isSafe && !url.hash && isFutureTimestamp(expiresAt) ? url.toString() : null;
  } catch {
    return null;
  }
}

/** Whoever is slower than this has gone silent, and would hold up whatever waits. */
const SLOWEST_BYTES_PER_MS = 16;
const PATIENCE_MS = 30_000;

/** How long the bytes of a file may be on their way. */
export const transferLimitMs = (bytes: number): number =>
  PATIENCE_MS + bytes / SLOWEST_BYTES_PER_MS;

/** The signature is all that the storage needs, and a redirect would lead past every check. */
export const STORAGE_REQUEST = { redirect: 'error', credentials: 'omit' } as const;
