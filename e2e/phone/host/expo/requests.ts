import type { PhonePlatform } from '../../phone';
import type { Engine } from '../engine';
import { type Line, resolve } from '../line';
import { bytesOf, type Foreign, Opaque } from '../realm';
import type { Parts } from './expoModules';

/** Tests send no request to other computers. */
const isHere = (url: string) => /^(127\.0\.0\.1|localhost)$/.test(new URL(url).hostname);

/** The native side of the app's `fetch`. */
export function createRequests(platform: PhonePlatform, { emitOn }: Engine, line: Line) {
  const running = new Set<AbortController>();

  class NativeResponse extends Opaque {
    answer?: Response;
    #body?: Promise<Buffer>;
    #used = false;

    arrived(answer: Response) {
      this.answer = answer;
      // Starts reading at once, as the system does.
      this.#body = this.#read(answer);
    }
    /**
     * Reads the whole answer. If the connection breaks, Android's library returns the part that has arrived.
     * On an iPhone, the app then waits without end.
     */
    async #read({ body }: Response): Promise<Buffer> {
      const pieces: Uint8Array[] = [];
      let isWhole = true;
      try {
        for await (const piece of body ?? []) pieces.push(piece);
      } catch {
        isWhole = false;
      }
      emitOn(this, 'readyForJSFinalization');
      return isWhole || platform === 'android' ? Buffer.concat(pieces) : new Promise(() => {});
    }
    get bodyUsed() {
      return this.#used;
    }
    get _rawHeaders() {
      return [...(this.answer?.headers ?? [])];
    }
    get status() {
      return this.answer?.status ?? -1;
    }
    get statusText() {
      return this.answer?.statusText ?? '';
    }
    get url() {
      return this.answer?.url ?? '';
    }
    get redirected() {
      return this.answer?.redirected ?? false;
    }
    async #bytes() {
      this.#used = true;
      return (await this.#body) ?? Buffer.alloc(0);
    }
    async arrayBuffer() {
      return new Uint8Array(await this.#bytes()).buffer;
    }
    async text() {
      return (await this.#bytes()).toString();
    }
    startStreaming() {
      return this.#bytes();
    }
    cancelStreaming() {}
  }

  class NativeRequest extends Opaque {
    readonly #abort = new AbortController();
    constructor(readonly response: NativeResponse) {
      super();
    }
    async start(address: string, { method, headers, redirect }: Foreign, body?: Foreign) {
      const url = resolve(address, line);
      if (!isHere(url)) throw new Error(`Unable to resolve host "${new URL(url).hostname}"`);
      if (line.isCut) throw new Error(`Failed to connect to ${new URL(url).host}`);
      running.add(this.#abort);
      try {
        const answer = await fetch(url, {
          method,
          headers: Array.from(headers, ([name, value]: Foreign) => [name, value]),
          redirect,
          body: body ? new Uint8Array(bytesOf(body)) : undefined,
          signal: this.#abort.signal,
        });
        this.response.arrived(answer);
      } catch (error) {
        const { message, cause } = error as Error;
        throw new Error(cause instanceof Error ? cause.message : message);
      } finally {
        running.delete(this.#abort);
      }
    }
    cancel() {
      this.#abort.abort();
    }
  }

  const parts: Parts = { NativeRequest, NativeResponse };
  return {
    parts,
    end() {
      for (const abort of running) abort.abort();
    },
  };
}
