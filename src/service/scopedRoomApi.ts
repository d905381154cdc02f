import {
  type ApiRequest,
  fetchAnswer,
  getApiBaseUrl,
  mergeHeaders,
  parseAnswer,
} from '@/service/http/httpClient';
import { withDeadline } from '@/service/http/requestDeadline';

const TIMEOUT_MS = 15_000;

const baseUrl = () => `${getApiBaseUrl()}/room-browser`;

/**
 * Sends the requests of a guest: a browser that has access to one room only. Cookies give this access, so
 * there is no token.
 */
export async function scopedRoomApi<T = unknown>(
  roomId: string,
  path: string,
  request: ApiRequest & Omit<RequestInit, keyof ApiRequest> = {},
): Promise<T> {
  const headers = mergeHeaders(
    request.body ? { 'Content-Type': 'application/json' } : {},
    { 'X-Vantorel-Room-Id': roomId },
    request.headers ?? {},
  );
  return parseAnswer(
    await fetchAnswer(baseUrl() + path, { ...request, headers, credentials: 'include' }),
  );
}

/** Like `scopedRoomApi`, with a time limit. Use this if other requests wait for the answer. */
export const promptGuestRoomApi = (
  roomId: string,
  path: string,
  request?: ApiRequest,
): Promise<unknown> =>
  withDeadline(TIMEOUT_MS, null, (signal) => scopedRoomApi(roomId, path, { ...request, signal }));

export function scopedRoomEventsUrl(roomId: string): string {
  const url = new URL(`${baseUrl()}/events`);
  url.protocol = url.protocol === 'https:' ? 'wss:' : 'ws:';
  url.searchParams.set('roomId', roomId);
  return url.toString();
}
