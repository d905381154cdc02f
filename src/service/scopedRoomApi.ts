import { createChange } from '@/service/change';
import type { ApiRequest } from '@/service/http/apiCall';
import {
  fetchAnswer,
  getApiBaseUrl,
  mergeHeaders,
  parseAnswer,
  type ReadCall,
} from '@/service/http/httpClient';
import { withDeadline } from '@/service/http/requestDeadline';
import { changesThrough } from '@/service/http/serviceChanges';

const TIMEOUT_MS = 15_000;

/**
 * The requests of a guest: a browser that has access to one room only. Cookies give this access, so there is no
 * token.
 */
const callOf =
  (roomId: string) =>
  async <T = unknown>(path: string, request: ApiRequest = {}): Promise<T> => {
    const { signal, ...init } = request;
    const headers = mergeHeaders(
      init.body ? { 'Content-Type': 'application/json' } : {},
      { 'X-Vantorel-Room-Id': roomId },
      init.headers ?? {},
    );
    const answer = await withDeadline(TIMEOUT_MS, signal, (deadline) =>
      fetchAnswer(getApiBaseUrl() + path, {
        ...init,
        headers,
        credentials: 'include',
        signal: deadline,
      }),
    );
    return parseAnswer(answer);
  };

/** Reads something of the guest's room. */
export const scopedRoomApi = (roomId: string): ReadCall => callOf(roomId);

/** Changes something as the guest of this room. See `createChange`. */
export const changeRoomAsGuest = (roomId: string) => createChange(changesThrough(callOf(roomId)));

export function scopedRoomEventsUrl(roomId: string): string {
  const url = new URL(`${getApiBaseUrl()}/room-browser/events`);
  url.protocol = url.protocol === 'https:' ? 'wss:' : 'ws:';
  url.searchParams.set('roomId', roomId);
  return url.toString();
}
