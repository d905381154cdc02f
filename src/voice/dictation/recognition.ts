import { backoff } from '@/model/async/backoff';
import type { LogReportEntry } from '@/model/relay/logReport';
import type { OpenRelaySocket } from '@/sync/relay/connection/relaySocket';
import { type AsrClient, createAsrClient } from './asrClient';
import { createLiveTranscript } from './liveTranscript';

const RECONNECTION = { baseMs: 500, maxMs: 8000 };
const END_TIMEOUT_MS = 15_000;
/** Each frame lasts 40 ms, so a minute is kept. */
const MOST_UNHEARD_FRAMES = 1500;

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
}

/**
 * Turns the sound of one dictation into words, over as many connections as that takes.
 *
 *                     ┌──────────── drops ─────────────┐
 *                     ▼                                │
 *   ──connect──▶ connecting ───────"ready"────────▶ hearing
 *                  │   ▲                               │ finish
 *            drops ▼   │ 0.5, 1, 2, 4, 8, 8 … s        ▼
 *                 waiting ──finish──▶ over ◀─ends, or 15 s── finishing
 */
export function createRecognition(
  sessionId: string,
  events: RecognitionEvents,
  ports: RecognitionPorts,
) {
  const transcript = createLiveTranscript();
  let client: AsrClient | undefined;
  let connectionId = 0;
  let isHearing = false;
  let isOver = false;
  /** Connections in a row that never became ready. */
  let failures = 0;
  /** What was said while no connection was ready; the next one gets it first. */
  let unheard: Uint8Array[] = [];
  /** Runs until the next connection is tried or, after `finish`, until the last words are given up. */
  let timer: ReturnType<typeof setTimeout> | undefined;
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
      isHearing = true;
      failures = 0;
      unheard = [];
      events.troubled('');
    },
    onPartial(text: string) {
      const preview = transcript.partial(text);
      log('debug', 'voice.asr.partial', { text, preview });
      if (preview) events.heard(preview);
    },
    onFinal(text: string, index: number) {
      const committed = transcript.final(text);
      log('debug', 'voice.asr.final', { index, text, committed });
      if (committed) events.heard(committed);
    },
    onEnd(text: string) {
      log('info', 'voice.asr.end', { transcript: text });
      ended(text);
    },
    onError(_code: string, message: string) {
      const error = message || 'voice_asr_failed';
      log('warn', 'voice.asr.error', { error });
      if (!finished) events.troubled(error);
      ended();
    },
    onClose() {
      log('info', 'voice.asr.close');
      ended();
    },
  };

  /** The closed client says nothing more, so this runs once for each connection. */
  function ended(lastWord?: string): void {
    if (isOver) return;
    const wasHearing = isHearing;
    disconnect();
    const resolved = transcript.end(lastWord);
    log('debug', 'voice.resolveSegmentTranscript', { resolved });
    if (finished) finished(resolved);
    else if (!wasHearing || !connect()) connectLater();
    // Last, because whoever is told may close everything.
    events.heard(resolved);
  }

  function connectLater(): void {
    if (failures === 0) ports.checkSignIn();
    timer = setTimeout(() => connect() || connectLater(), backoff(failures++, RECONNECTION));
  }

  function disconnect(): void {
    clearTimeout(timer);
    client?.close();
    client = undefined;
    isHearing = false;
  }

  return {
    /** False when not even a first connection can be tried. */
    connect,

    hear(frame: Uint8Array): void {
      client?.sendAudio(frame);
      if (isHearing) return;
      unheard.push(new Uint8Array(frame));
      if (unheard.length > MOST_UNHEARD_FRAMES) unheard.shift();
    },

    /** Gives all the words, once the service has said its last. Never, if closed before. */
    finish: () =>
      new Promise<string>((resolve) => {
        finished = resolve;
        if (!client) return ended();
        clearTimeout(timer);
        timer = setTimeout(ended, END_TIMEOUT_MS);
        client.finish();
      }),

    close(): void {
      isOver = true;
      disconnect();
    },
  };
}
