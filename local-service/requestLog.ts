import { matchesName } from './faults';

/** A request of a client: an HTTP request, a request to a machine, or an event of the relay socket. */
export interface LoggedRequest {
  /** "GET /sessions" without the query, "chat.enqueue", "relay.open", "relay.subscribe" … */
  name: string;
  at: number;
  /** The path with its query, for HTTP requests and "relay.open". */
  url?: string;
  headers?: Record<string, string | string[] | undefined>;
  machineId?: string;
  /** The JSON body, or the parameters of a request to a machine. */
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

/**
 * Replaces files and long texts by their length. Otherwise the log would fill the memory of a demo that keeps
 * running.
 */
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
