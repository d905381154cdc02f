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
 * Sends the requests of a browser that is signed in to one room. It is signed in by cookies, so there is
 * no token to send or to renew.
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

/** The same with a time limit, for requests that others have to wait for. */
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
