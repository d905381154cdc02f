import { once } from 'node:events';
import { WebSocket } from 'ws';
import type { PhoneClock } from '@/sync/testing/phoneClock';
import type { PhoneProcess } from '@/sync/testing/phoneProcess';

/** A request, an answer or a frame between phone and service. */
export interface Passage {
  /** An HTTP request or its answer; a frame that the phone sends or receives. */
  kind: 'request' | 'answer' | 'sent' | 'received';
  /** For HTTP, for example "GET /sessions", without the query. For a frame, its event, method or type. */
  name: string;
  /** The path and query of an HTTP call. */
  url?: string;
  /** The parameters of a request to a machine. */
  params?: Record<string, unknown>;
}

/**
 * What happens to a passage. A number delays it by that many milliseconds of the phone's clock, and a promise
 * until the promise settles. If it is lost, `fetch` fails with the given error, or else with a phone's own.
 *
 * "repeat" for an HTTP answer: the connection breaks, and Android's HTTP library sends the request once more by
 * itself. "cut": only a part of the HTTP answer arrives. Android then gives no error.
 */
export type Fate = 'pass' | 'drop' | 'repeat' | 'cut' | number | Promise<void> | Error;

/** What Expo's `fetch` fails with: on Android if a request is lost, and on a Chinese iPhone if its answer is. */
const BROKEN = {
  request: 'fetch failed: Failed to connect to service.example/10.0.0.1:443',
  answer: 'fetch failed: 网络连接已中断。',
};

const isDelay = (fate: Fate): fate is number | Promise<void> =>
  typeof fate === 'number' || fate instanceof Promise;

/** How long to wait for the answer to a ping. Some sockets never answer. */
const PONG_PATIENCE_MS = 2000;

function readFrame(data: string | Uint8Array): Pick<Passage, 'name' | 'params'> {
  if (typeof data !== 'string') return { name: 'binary' };
  const outer = JSON.parse(data);
  const { event, method, type, params } = outer.frame ?? outer;
  return { name: event ?? method ?? type, params };
}

/** A browser keeps at most this many cookies of one site. */
const MOST_COOKIES = 150;

/** Real HTTP calls and sockets for one process. The test decides what happens to each passage (`fateOf`). */
export class PhoneWire {
  readonly sockets = new Set<WebSocket>();
  private readonly cookies = new Map<string, string>();

  constructor(
    private readonly process: PhoneProcess,
    private readonly clock: PhoneClock,
    private readonly fateOf: (passage: Passage) => Fate,
    private readonly rewrite: (passage: Passage, text: string) => string,
  ) {
    process.onEnd(() => {
      for (const socket of this.sockets) socket.terminate();
    });
  }

  /**
   * Settles when the phone has received all frames that the service has sent so far. Sends a ping on each
   * socket, because the answer arrives after all earlier frames.
   */
  async drain(): Promise<void> {
    const signal = AbortSignal.timeout(PONG_PATIENCE_MS);
    const drained = [...this.sockets].map((socket) => {
      const isOpen = socket.readyState === WebSocket.OPEN;
      if (isOpen) socket.ping();
      const done = new AbortController();
      const options = { signal: AbortSignal.any([signal, done.signal]) };
      return Promise.race([
        once(socket, isOpen ? 'pong' : 'open', options),
        once(socket, 'close', options),
      ]).finally(() => done.abort());
    });
    await Promise.allSettled(drained);
  }

  readonly fetch = async (url: string, request: RequestInit = {}): Promise<Response> => {
    // A chosen file is read on the phone itself.
    if (url.startsWith('data:')) return fetch(url);
    const { pathname, search } = new URL(url);
    const call = { name: `${request.method ?? 'GET'} ${pathname}`, url: pathname + search };
    const exchange = async () => {
      const response = await fetch(url, this.withCookies(request));
      for (const cookie of response.headers.getSetCookie()) {
        const [name = '', value = ''] = cookie.split(/[=;]/);
        this.cookies.set(name, value);
        const [oldest = ''] = this.cookies.keys();
        if (this.cookies.size > MOST_COOKIES) this.cookies.delete(oldest);
      }
      return { response, text: await response.text() };
    };
    if ((await this.cross({ kind: 'request', ...call })) === 'repeat')
      await this.process.step(exchange);
    let { response, text } = await this.process.step(exchange);
    const fate = await this.cross({ kind: 'answer', ...call });
    if (fate === 'repeat') ({ response, text } = await this.process.step(exchange));
    if (fate === 'cut') text = text.slice(0, text.length / 2);
    const { ok, status, statusText } = response;
    const headers = new Headers(response.headers);
    headers.set('date', this.clock.dateAfterSleep(headers.get('date')) ?? '');
    const body = this.rewrite({ kind: 'answer', ...call }, text);
    return { ok, status, statusText, headers, text: async () => body } as Response;
  };

  /** Adds cookies only if the request has `credentials: 'include'`, as a browser does. */
  private withCookies(request: RequestInit): RequestInit {
    if (request.credentials !== 'include') return request;
    const cookie = [...this.cookies].map(([name, value]) => `${name}=${value}`).join('; ');
    return { ...request, headers: { ...(request.headers as object), cookie } };
  }

  /** For `new WebSocket(url)`. */
  readonly WebSocket = new Proxy(WebSocket, { construct: (_, [url]) => this.openSocket(url) });

  private openSocket(url: string): object {
    if (!this.process.count()) return { send() {}, close() {} };
    // On a phone, the app handles each frame in a task of its own.
    const socket = new WebSocket(url, { allowSynchronousEvents: false });
    this.sockets.add(socket);
    const seen: Partial<Record<`on${string}`, ((event?: object) => void) | null>> = {};
    const tell = (name: string, event?: object) =>
      this.process.count() && seen[`on${name}`]?.(event);
    const carry = (kind: Passage['kind'], data: string | Uint8Array, arrive: () => void) =>
      this.carry({ kind, ...readFrame(data) }, () => {
        if (socket.readyState === WebSocket.OPEN) arrive();
      });
    socket.on('open', () => tell('open'));
    socket.on('error', () => tell('error'));
    socket.on('message', (bytes) => {
      const text = String(bytes);
      const passage = { kind: 'received', ...readFrame(text) } as const;
      carry('received', text, () => tell('message', { data: this.rewrite(passage, text) }));
    });
    socket.on('close', (code, reason) => {
      this.sockets.delete(socket);
      tell('close', { code, reason: String(reason) });
    });
    return Object.assign(seen, {
      send: (data: string | Uint8Array) =>
        carry('sent', data, () => this.process.count() && socket.send(data)),
      close: () => socket.terminate(),
    });
  }

  private carry(passage: Passage, arrive: () => void): void {
    const fate = this.fateOf(passage);
    if (isDelay(fate)) void this.waitFor(fate).then(arrive);
    if (fate === 'pass' || fate === 'repeat') arrive();
    if (fate === 'repeat') arrive();
  }

  private async cross(passage: Passage & { kind: keyof typeof BROKEN }): Promise<Fate> {
    const fate = this.fateOf(passage);
    if (isDelay(fate)) await this.waitFor(fate);
    await this.process.step(() => {
      if (fate === 'drop') throw new Error(BROKEN[passage.kind]);
      if (fate instanceof Error) throw fate;
    });
    return fate;
  }

  private waitFor(delay: number | Promise<void>): Promise<void> {
    return typeof delay === 'number'
      ? new Promise((resume) => this.clock.start(resume, delay))
      : delay;
  }
}
