import { backoff } from '@/model/async/backoff';
import type { LogReportEntry } from '@/model/relay/logReport';
import type { OpenRelaySocket } from '@/sync/relay/connection/relaySocket';
import { type AsrClient, createAsrClient } from './asrClient';
import { createLiveTranscript } from './liveTranscript';

const RECONNECTION = { baseMs: 500, maxMs: 8000 };
const END_TIMEOUT_MS = 15_000;
/** Each frame lasts 40 ms, so ten minutes are kept. */
const MOST_UNHEARD_FRAMES = 15_000;
/** So many connections are given the same sound. */
const MOST_HEARINGS = 3;

export interface RecognitionPorts {
  openSocket: OpenRelaySocket;
  getToken(): string | null;
  /** Renews the token if it has expired; a socket cannot tell. Never fails. */
  checkSignIn(): unknown;
  log(entry: LogReportEntry): void;
}

export interface RecognitionEvents {
  /** All the words so far. */
  heard(transcript: string): void;
  /** Why the last connection dropped; empty once the next one is ready. */
  troubled(error: string): void;
  /** No more words will come, for this reason. Those so far have been `heard`. */
  failed(error: string): void;
}

/**
 * Turns the sound of one dictation into words, over as many connections as that takes.
 *
 *                     ┌──────────── drops ─────────────┐
 *                     ▼                                │
 *   ──connect──▶ connecting ───────"ready"────────▶ hearing
 *                  │   ▲
 *            drops ▼   │ 0.5, 1, 2, 4, 8, 8 … s
 *                 waiting
 *
 * `finish` ends this as soon as all sound has been heard. Until then connections are still tried, each
 * 0.5 s after the last, and after 15 s the words that are missing are given up.
 */
export function createRecognition(
  sessionId: string,
  events: RecognitionEvents,
  ports: RecognitionPorts,
) {
  const transcript = createLiveTranscript();
  let client: AsrClient | undefined;
  let connectionId = 0;
  let isReady = false;
  /** The present connection has given words. */
  let isAnswering = false;
  /** The service has refused a connection, and no word has come since. */
  let wasRefused = false;
  /** Ready connections that have ended since the last word came. */
  let hearings = 0;
  /** Connections in a row that never became ready. */
  let failures = 0;
  /** The sound that no connection has given words for. The next connection gets it first. */
  let unheard: Uint8Array[] = [];
  let retry: ReturnType<typeof setTimeout> | undefined;
  let deadline: ReturnType<typeof setTimeout> | undefined;
  let finished: ((transcript: string) => void) | undefined;

  function log(level: LogReportEntry['level'], wsEvent: string, details: object = {}): void {
    ports.log({ level, sessionId, wsEvent, metadata: { connectionId, ...details } });
  }

  function connect(): boolean {
    const token = ports.getToken();
    if (!token) return false;
    connectionId++;
    try {
      client = createAsrClient({ token, sessionId }, handlers, ports.openSocket);
    } catch {
      return false;
    }
    for (const frame of unheard) client.sendAudio(frame);
    return true;
  }

  const handlers = {
    onReady() {
      log('info', 'voice.asr.ready');
      isReady = true;
      failures = 0;
      events.troubled('');
      // The client sends the sound that it holds right after this, and only then may it finish.
      if (finished && client) queueMicrotask(client.finish);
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
      unheard = [];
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
      ended();
    },
  };

  function answered(text: string, words: string): void {
    if (text.trim()) {
      isAnswering = true;
      wasRefused = false;
      hearings = 0;
      // The last sound counts as heard only when the service has said its last.
      if (!finished) unheard = [];
    }
    if (words) events.heard(words);
  }

  /** The closed client says nothing more, so this runs once for each connection. */
  function ended(lastWord?: string): void {
    const wasReady = isReady;
    disconnect();
    if (finished && unheard.length > 0) {
      transcript.repeat();
      connectLater();
      return;
    }
    const resolved = transcript.end(lastWord);
    log('debug', 'voice.resolveSegmentTranscript', { resolved });
    if (finished) {
      clearTimeout(deadline);
      finished(resolved);
    } else {
      // A service that ends on a long silence would end on the same silence for ever.
      if (wasReady && ++hearings >= MOST_HEARINGS) unheard = [];
      if (!wasReady || !connect()) connectLater();
    }
    // Last, because whoever is told may close everything.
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
    isReady = isAnswering = false;
  }

  return {
    /** False when not even a first connection can be tried. */
    connect,

    hear(frame: Uint8Array): void {
      client?.sendAudio(frame);
      if (isAnswering) return;
      unheard.push(new Uint8Array(frame));
      if (unheard.length > MOST_UNHEARD_FRAMES) unheard.shift();
    },

    /** Gives all the words, once the service has said its last. Never settles after `failed` or `close`. */
    finish: () =>
      new Promise<string>((resolve) => {
        finished = resolve;
        deadline = setTimeout(() => giveUp('voice_words_missed'), END_TIMEOUT_MS);
        if (isReady) client?.finish();
        else if (unheard.length === 0) ended();
        else if (!client) {
          clearTimeout(retry);
          if (!connect()) connectLater();
        }
      }),

    close(): void {
      clearTimeout(deadline);
      disconnect();
    },
  };
}
