import { matchesName } from './faults';

/** One thing a client asked: an HTTP call, a machine request, or something of the relay socket. */
export interface LoggedRequest {
  /** "GET /sessions" without the query, "chat.enqueue", "relay.open", "relay.subscribe" … */
  name: string;
  at: number;
  /** Path and query as they were sent (HTTP calls and "relay.open"). */
  url?: string;
  headers?: Record<string, string | string[] | undefined>;
  machineId?: string;
  /** JSON body, or the parameters of a machine request. */
  body?: unknown;
}

const KEPT = 20_000;
const LONGEST_TEXT = 64 * 1024;

export class RequestLog {
  private entries: LoggedRequest[] = [];

  add(entry: Omit<LoggedRequest, 'at'>): LoggedRequest {
    const logged = { at: Date.now(), ...entry, body: shorten(entry.body) };
    this.entries.push(logged);
    if (this.entries.length > KEPT) this.entries.splice(0, KEPT / 2);
    return logged;
  }

  list(name = '*'): LoggedRequest[] {
    return this.entries.filter((entry) => matchesName(name, entry.name));
  }

  clear(): void {
    this.entries = [];
  }
}

/** File contents would fill the memory of a long demo. */
export function shorten(body: unknown): unknown {
  if (Buffer.isBuffer(body)) return { bytes: body.length };
  if (typeof body !== 'object' || body === null || Array.isArray(body)) return body;
  return Object.fromEntries(
    Object.entries(body).map(([key, value]) => [
      key,
      typeof value === 'string' && value.length > LONGEST_TEXT
        ? `(${value.length} characters)`
        : value,
    ]),
  );
}
