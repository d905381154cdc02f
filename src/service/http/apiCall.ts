export interface ApiRequest {
  method?: string;
  headers?: Record<string, string>;
  body?: BodyInit;
  signal?: AbortSignal;
  credentials?: RequestCredentials;
}

/**
 * Sends a request and returns the parsed JSON of the answer. Throws an `ApiError` if the service answers
 * with a failure, and a `NoAnswerError` if no whole answer comes. `path` begins with "/" and may contain a query.
 */
export type ApiCall = <T = unknown>(path: string, request?: ApiRequest) => Promise<T>;
