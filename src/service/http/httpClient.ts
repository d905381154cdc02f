import type { AuthUser } from '@/model/account/authUser';
import { backoff } from '@/model/async/backoff';
import { isDenied } from '@/model/failure/apiErrorStatus';
import { NoAnswerError, orNoAnswer } from '@/model/failure/noAnswer';
import { readAuthUser } from '@/model/read/readAuthUser';
import { generateTraceId } from '@/model/relay/traceId';
import {
  SESSION_SYNC_DATA_EPOCH,
  SESSION_SYNC_PROTOCOL_VERSION,
} from '@/model/session/sessionSync';
import { toMs } from '@/model/text/time';
import { inOneTab } from '@/platform/otherTabs';
import { uncached } from '@/platform/requests';
import { createChange } from '@/service/change';
import type { ApiCall, ApiRequest } from '@/service/http/apiCall';
import { ApiError } from '@/service/http/apiError';
import { withDeadline } from '@/service/http/requestDeadline';
import { getServerUrl } from '@/service/http/serverAddress';
import { changesThrough } from '@/service/http/serviceChanges';
import { noteServiceTime } from '@/service/http/serviceClock';
import { setDesktopAuthRecoveryStatus } from '@/service/sign-in/authRecovery';
import { DESKTOP_RENDERER_AUTH_SENTINEL, useAuthStore } from '@/service/sign-in/authStore';
import {
  deviceNameLabel,
  devicePlatform,
  getHydratedInstallationId,
} from '@/service/sign-in/installation';
import { noteAccountExists } from '@/storage/documents/deletionNote';

/** Sends a request that only reads. Changes are sent by `changeAccount` and its like, which ask for a proof. */
export type ReadCall = <T = unknown>(
  path: string,
  request?: Omit<ApiRequest, 'method' | 'body'> & { method?: never; body?: never },
) => Promise<T>;

interface RefreshAnswer {
  token: string;
  refreshToken?: string;
  user?: unknown;
}

interface AuthBinding {
  getToken(): string | null;
  getRefreshToken(): string | null;
  getUser(): AuthUser | null;
  /** Called after each successful request of the signed-in user. It proves that the account still exists. */
  noteServed?(userId: string): void;
  login(token: string, refreshToken: string, user: AuthUser): Promise<void>;
  logout(): Promise<void>;
  /** See `AuthState`. */
  followOtherTabs?(): Promise<void>;
}

export interface ApiClientOptions {
  getBaseUrl(): string;
  getHeaders?(path: string): Record<string, string>;
  auth?: AuthBinding;
  /** Additional fields for the body of the refresh request. */
  getRefreshBody?(): Record<string, unknown>;
  /** If given, this function gets the new tokens, and no refresh request is sent. */
  refreshAccessToken?(): Promise<RefreshAnswer>;
  /** How long to wait for an answer. 0 or less: no limit. */
  timeoutMs?: number;
}

interface Answer {
  ok: boolean;
  /** 500 if a gateway has refused the request, and not the service. 502 would mean that the service is away. */
  status: number;
  /** Whether the status was 401, also from a gateway: some gateways check the access token themselves. */
  refusesToken: boolean;
  /** The body, or the status text of a failure without one. */
  text: string;
}

/** One refresh of the access token, shared by all requests that wait for it. */
interface Renewal {
  /**
   * The refresh tokens that the person has had since the refresh began. While the signed-in person has one of
   * these tokens, nobody has signed out or in.
   */
  refreshTokens: string[];
  token: Promise<string>;
}

/** Pauses between renewals while a gateway refuses every access token, even a new one. */
const RENEWAL_RETRY = { baseMs: 1000, maxMs: 30_000 };

const sessionExpired = () => new ApiError(401, 'Session expired');

/**
 * `api` sends requests without an access token. `authApi` sends them as the signed-in user. If the service
 * refuses the access token, `authApi` gets a new one and sends the request again.
 */
export function createApiClient(options: ApiClientOptions): { api: ApiCall; authApi: ApiCall } {
  const { getBaseUrl, getHeaders, auth, getRefreshBody, refreshAccessToken } = options;
  const { timeoutMs = 15_000 } = options;
  let renewal: Renewal | null = null;
  /** How many renewals have begun since a new access token was last accepted. */
  let vainRenewals = 0;
  /** Until this time, a gateway's refusal causes no renewal, because the gateway has just refused a new token too. */
  let nextRenewalAt = 0;

  const exchange = (path: string, { signal, ...init }: ApiRequest): Promise<Answer> =>
    withDeadline(timeoutMs, signal, (deadline) =>
      fetchAnswer(getBaseUrl() + path, { ...init, signal: deadline }),
    );

  function send(path: string, request: ApiRequest = {}, token?: string): Promise<Answer> {
    const headers = mergeHeaders(
      request.body ? { 'Content-Type': 'application/json' } : {},
      { 'x-trace-id': generateTraceId() },
      request.headers ?? {},
      getHeaders?.(path) ?? {},
      token ? { Authorization: `Bearer ${token}` } : {},
    );
    return exchange(path, { ...request, headers });
  }

  async function requestRefresh(refreshToken: string): Promise<Answer> {
    return exchange('/auth/refresh', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ refreshToken, ...getRefreshBody?.() }),
    });
  }

  /**
   * Requests a new access token. If the person has signed out or changed the account meanwhile, the result
   * is ignored.
   */
  function startRenewal(account: AuthBinding, firstRefreshToken: string): Renewal {
    const refreshTokens = [firstRefreshToken];
    const userId = account.getUser()?.id;
    const isCurrent = () => hasOneOf(account, refreshTokens);

    async function refresh(refreshToken: string): Promise<RefreshAnswer> {
      if (refreshAccessToken) return refreshAccessToken();
      const answer = await requestRefresh(refreshToken);
      if (answer.status !== 401 && answer.status !== 403) return parseAnswer(answer);
      await endRefused(account, refreshTokens);
      throw sessionExpired();
    }

    async function renew(): Promise<string> {
      await account.followOtherTabs?.();
      const refreshToken = account.getRefreshToken();
      if (!refreshToken || account.getUser()?.id !== userId) throw sessionExpired();
      refreshTokens.push(refreshToken);

      const answer = await refresh(refreshToken);
      if (!answer.token) throw new Error('The refresh answer has no token');
      if (!isCurrent()) throw sessionExpired();

      const nextRefreshToken = answer.refreshToken || refreshToken;
      refreshTokens.push(nextRefreshToken);
      const user = readAuthUser(answer.user) ?? account.getUser();
      if (user) await account.login(answer.token, nextRefreshToken, user);
      return answer.token;
    }

    const token = inOneTab('renewal', renew).finally(() => {
      if (renewal === started) renewal = null;
    });
    const started: Renewal = { refreshTokens, token };
    return started;
  }

  async function authApi<T>(path: string, request?: ApiRequest): Promise<T> {
    if (!auth) throw new ApiError(401, 'No auth configured');
    const token = auth.getToken();
    if (!token) throw new ApiError(401, 'Not authenticated');
    const userId = auth.getUser()?.id;

    const answer = await send(path, request, token);
    const needsRenewal =
      answer.status === 401 || (answer.refusesToken && performance.now() >= nextRenewalAt);
    if (!needsRenewal) {
      const result = parseAnswer<T>(answer);
      if (userId) auth.noteServed?.(userId);
      return result;
    }

    // If another account has signed in meanwhile, the request must not be sent again with the tokens of
    // that account.
    if (auth.getUser()?.id !== userId) throw sessionExpired();
    const refreshToken = auth.getRefreshToken();
    if (!refreshToken) {
      await auth.logout();
      throw sessionExpired();
    }
    if (!renewal?.refreshTokens.includes(refreshToken)) {
      renewal = startRenewal(auth, refreshToken);
      vainRenewals += 1;
    }
    const { refreshTokens, token: renewed } = renewal;
    const newToken = await renewed;
    if (!hasOneOf(auth, refreshTokens)) throw sessionExpired();

    const repeated = await send(path, request, newToken);
    if (repeated.status === 401) await endRefused(auth, refreshTokens);
    if (!repeated.refusesToken) vainRenewals = 0;
    else nextRenewalAt = performance.now() + backoff(vainRenewals, RENEWAL_RETRY);
    return parseAnswer(repeated);
  }

  return {
    api: async (path, request) => parseAnswer(await send(path, request)),
    authApi,
  };
}

/** Signs the person out after the service has refused these tokens, unless there are other ones by now. */
async function endRefused(auth: AuthBinding, refreshTokens: readonly string[]): Promise<void> {
  await auth.followOtherTabs?.();
  if (hasOneOf(auth, refreshTokens)) await auth.logout();
}

function hasOneOf(auth: AuthBinding, refreshTokens: readonly string[]): boolean {
  const current = auth.getRefreshToken();
  return current !== null && refreshTokens.includes(current);
}

/**
 * Matches a path with "." or ".." as a segment. `fetch` would send "/rooms/../agents" as "/agents". An id
 * in a path may come from a link, and must not lead to another part of the API.
 */
const HAS_DOT_SEGMENT = /^[^?#]*\/(?:\.|%2e){1,2}(?:[/?#]|$)/i;

/**
 * Matches a web page. The service never refuses with a page, but a gateway, firewall or proxy in front of the service
 * does. Its "not found" or "forbidden" says nothing about the account or the requested record, so it counts as an outage.
 */
const IS_PAGE = /^\s*</;

export async function fetchAnswer(url: string, init: RequestInit): Promise<Answer> {
  if (HAS_DOT_SEGMENT.test(url)) throw new ApiError(404, 'Not Found');
  const askedAt = Date.now();
  const response = await orNoAnswer(fetch(url, { ...uncached, ...init }));
  const { ok, status, statusText, headers } = response;
  // A browser hides this header from a page of another origin.
  const answeredAt = toMs(headers.get('date'));
  if (answeredAt) noteServiceTime(answeredAt, askedAt);
  const refusesToken = status === 401;
  if (ok) return { ok, status, refusesToken, text: await orNoAnswer(response.text()) };
  const text = (await response.text().catch(() => '')) || statusText;
  const isFromGateway = isDenied({ status }) && IS_PAGE.test(text);
  return { ok, status: isFromGateway ? 500 : status, refusesToken, text };
}

export function parseAnswer<T>({ ok, status, text }: Answer): T {
  if (!ok) throw new ApiError(status, text);
  try {
    return JSON.parse(text);
  } catch (cause) {
    // Android gives no error if the connection breaks within an answer. And a network with a sign-in page answers every
    // request with this page.
    throw new NoAnswerError('The answer is unreadable', { cause });
  }
}

/** Later headers replace earlier ones with the same name. Upper and lower case do not matter. */
export function mergeHeaders(...sources: Record<string, string>[]): Record<string, string> {
  const merged = new Map<string, [name: string, value: string]>();
  for (const source of sources) {
    for (const [name, value] of Object.entries(source))
      merged.set(name.toLowerCase(), [name, value]);
  }
  return Object.fromEntries(merged.values());
}

const PRIVATE_HOST = /^(localhost$|127\.0\.0\.1$|192\.168\.|10\.|172\.(1[6-9]|2\d|3[01])\.)/;

/** The API of the public service is under "/api". A service in a private network has it at the root. */
export function apiBaseUrl(serverUrl: string): string {
  try {
    if (PRIVATE_HOST.test(new URL(serverUrl).hostname)) return serverUrl;
  } catch {
    // The address is invalid, and the request itself will fail.
  }
  return `${serverUrl}/api`;
}

export const getApiBaseUrl = (): string => apiBaseUrl(getServerUrl());

const serviceClient = createApiClient({
  getBaseUrl: getApiBaseUrl,
  getHeaders: () => ({
    'x-vantorel-sync-protocol-version': String(SESSION_SYNC_PROTOCOL_VERSION),
    'x-vantorel-data-epoch': String(SESSION_SYNC_DATA_EPOCH),
  }),
  auth: {
    getToken() {
      const { token } = useAuthStore.getState();
      return token === DESKTOP_RENDERER_AUTH_SENTINEL ? null : token;
    },
    getRefreshToken() {
      const { refreshToken } = useAuthStore.getState();
      return refreshToken === DESKTOP_RENDERER_AUTH_SENTINEL ? null : refreshToken;
    },
    getUser: () => useAuthStore.getState().user,
    noteServed: noteAccountExists,
    login: (...signIn) => useAuthStore.getState().login(...signIn),
    followOtherTabs: () => useAuthStore.getState().followOtherTabs(),
    // The client signs out because the service has refused the tokens. The sign-in screen then tells the
    // person why.
    logout() {
      const ended = useAuthStore.getState().logout();
      setDesktopAuthRecoveryStatus('expired');
      return ended;
    },
  },
  getRefreshBody() {
    const installationId = getHydratedInstallationId();
    return {
      platform: devicePlatform(),
      deviceName: deviceNameLabel(),
      ...(installationId ? { installationId } : {}),
    };
  },
});

/** While nobody needs to be signed in. */
export const api: ReadCall = serviceClient.api;
export const authApi: ReadCall = serviceClient.authApi;

/** Changes something at the service as the signed-in user. See `createChange`. */
export const changeAccount = createChange(changesThrough(serviceClient.authApi));
export type ChangeAccount = typeof changeAccount;
/** Like `changeAccount`, without an access token. */
export const changePublicly = createChange(changesThrough(serviceClient.api));
