import { backoff } from '@/model/async/backoff';
import type { LogReportEntry } from '@/model/relay/logReport';
import type { OpenRelaySocket } from '@/sync/relay/connection/relaySocket';
import { type AsrClient, createAsrClient } from './asrClient';
import { createLiveTranscript } from './liveTranscript';

const RECONNECTION = { baseMs: 500, maxMs: 8000 };
const END_TIMEOUT_MS = 15_000;
/** The duration of a frame, which is a piece of recorded sound. */
const FRAME_MS = 40;
/** The sound of ten minutes. */
const MOST_PENDING_FRAMES = 600_000 / FRAME_MS;
/** After the service has closed this many connections that got the same sound, the sound is dropped. */
const MOST_CLOSINGS = 3;

export interface RecognitionPorts {
  openSocket: OpenRelaySocket;
  getToken(): string | null;
  /**
   * Renews the token if it has expired. Called after a failed connection, because a socket doesn't say why it
   * was closed. Never rejects.
   */
  checkSignIn(): unknown;
  log(entry: LogReportEntry): void;
}

export interface RecognitionEvents {
  /** All the words so far. */
  heard(transcript: string): void;
  /** Why the last connection dropped; empty once the next one is ready. */
  troubled(error: string): void;
  /** The dictation has failed for this reason. `heard` was called with the words so far. */
  failed(error: string): void;
}

/**
 * Turns the sound of one dictation into words. If a connection is lost, another one follows.
 *
 *                     ┌──────────── drops ─────────────┐
 *                     ▼                                │
 *   ──connect──▶ connecting ───────"ready"────────▶ hearing
 *                  │   ▲
 *            drops ▼   │ 0.5, 1, 2, 4, 8, 8 … s
 *                 waiting
 *
 * Sound is kept until its words have arrived (`pending`). When a connection is lost, the next one first
 * gets the pending sound, and needs a while to catch up. If this connection is lost before it has caught
 * up, the one after it gets all pending sound again, and its words replace the words of this connection.
 *
 * After `finish`, the recognition ends as soon as no sound is pending. Until then it still connects, each
 * time 0.5 s after the last connection. After 15 s it fails, and the missing words are lost.
 */
export function createRecognition(
  sessionId: string,
  events: RecognitionEvents,
  ports: RecognitionPorts,
) {
  const transcript = createLiveTranscript();
  /** The sound whose words have not arrived yet. */
  let pending: Uint8Array[] = [];

  let client: AsrClient | undefined;
  let connectionId = 0;
  let isReady = false;
  /** When the current connection will have worked through the pending sound that it began with. */
  let catchesUpAt = 0;
  /** Whether the current connection has caught up, so that its words are those of the newest sound. */
  let hasCaughtUp = false;

  /** Whether the service has refused a connection since the last word arrived. */
  let wasRefused = false;
  /** How many ready connections the service has closed since the last word arrived. */
  let closings = 0;
  /** How many connections in a row never became ready. */
  let failures = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  let finished: ((transcript: string) => void) | undefined;
  let deadline: ReturnType<typeof setTimeout> | undefined;

  function log(level: LogReportEntry['level'], wsEvent: string, details: object = {}): void {
    ports.log({ level, sessionId, wsEvent, metadata: { connectionId, ...details } });
  }

  function connect(): boolean {
    clearTimeout(retry);
    const token = ports.getToken();
    if (!token) return false;
    connectionId++;
    try {
      client = createAsrClient({ token, sessionId }, handlers, ports.openSocket);
      return true;
    } catch {
      return false;
    }
  }

  const handlers = {
    onReady() {
      log('info', 'voice.asr.ready');
      isReady = true;
      failures = 0;
      events.troubled('');
      catchesUpAt = performance.now() + pending.length * FRAME_MS;
      for (const frame of pending) client?.sendAudio(frame);
      if (finished) client?.finish();
    },
    onPartial(text: string) {
      const preview = transcript.partial(text);
      log('debug', 'voice.asr.partial', { text, preview });
      answered(text, preview);
    },
    onFinal(text: string, index: number) {
      const committed = transcript.final(text);
      log('debug', 'voice.asr.final', { index, text, committed });
      answered(text, committed);
    },
    onEnd(text: string) {
      log('info', 'voice.asr.end', { transcript: text });
      pending = [];
      ended(text);
    },
    onError(code: string, message: string) {
      const error = message || 'voice_asr_failed';
      log('warn', 'voice.asr.error', { error });
      const isRefusal = code !== 'connection_error';
      if (isRefusal && wasRefused) return giveUp(error);
      wasRefused ||= isRefusal;
      if (!finished) events.troubled(error);
      ended();
    },
    onClose() {
      log('info', 'voice.asr.close');
      // Drops the sound. The service may have closed the connections because of a long silence, and would get
      // the same silence for ever.
      if (isReady && ++closings >= MOST_CLOSINGS) pending = [];
      ended();
    },
  };

  function answered(text: string, words: string): void {
    if (text.trim()) {
      wasRefused = false;
      closings = 0;
      hasCaughtUp = performance.now() >= catchesUpAt;
      if (hasCaughtUp) pending = [];
    }
    if (words) events.heard(words);
  }

  /** Called once for each connection, since a closed client calls no more handlers. */
  function ended(lastWord?: string): void {
    const isAllHeard = pending.length === 0;
    const resolved =
      hasCaughtUp || isAllHeard ? transcript.end(lastWord) : transcript.endBeforeRepeat();
    log('debug', 'voice.resolveSegmentTranscript', { resolved });

    const wasReady = isReady;
    disconnect();
    if (finished && isAllHeard) {
      clearTimeout(deadline);
      finished(resolved);
    } else if (finished || !wasReady || !connect()) connectLater();
    // Comes last, because the listener may close everything.
    events.heard(resolved);
  }

  function giveUp(error: string): void {
    disconnect();
    events.heard(transcript.end());
    events.failed(error);
  }

  function connectLater(): void {
    if (failures === 0) ports.checkSignIn();
    const delay = backoff(finished ? 0 : failures, RECONNECTION);
    failures++;
    retry = setTimeout(() => connect() || connectLater(), delay);
  }

  function disconnect(): void {
    clearTimeout(retry);
    client?.close();
    client = undefined;
    isReady = hasCaughtUp = false;
  }

  return {
    /** Returns false if no connection can be tried, for example without a token. */
    connect,

    hear(frame: Uint8Array): void {
      if (isReady) client?.sendAudio(frame);
      pending.push(new Uint8Array(frame));
      if (pending.length > MOST_PENDING_FRAMES) pending.shift();
    },

    /**
     * Resolves with all words when the last of them has arrived. Never resolves after `failed` or
     * `close`.
     */
    finish: () =>
      new Promise<string>((resolve) => {
        finished = resolve;
        deadline = setTimeout(() => giveUp('voice_words_missed'), END_TIMEOUT_MS);
        if (isReady) client?.finish();
        else if (pending.length === 0) ended();
        else if (!client && !connect()) connectLater();
      }),

    close(): void {
      clearTimeout(deadline);
      disconnect();
    },
  };
}
