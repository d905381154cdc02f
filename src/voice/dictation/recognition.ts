import { backoff } from '@/model/async/backoff';
import type { LogReportEntry } from '@/model/relay/logReport';
import type { OpenRelaySocket } from '@/sync/relay/connection/relaySocket';
import { type AsrClient, createAsrClient } from './asrClient';
import { createLiveTranscript } from './liveTranscript';

const RECONNECTION = { baseMs: 500, maxMs: 8000 };
const END_TIMEOUT_MS = 15_000;
/** How long the recorder's frames last. */
const FRAME_MS = 40;
const MOST_UNHEARD_FRAMES = 600_000 / FRAME_MS;
/** When the service has closed so many connections on the same sound, no other gets it. */
const MOST_CLOSINGS = 3;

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
 * Sound is kept until words have come for it, so what a lost connection has not understood goes to the
 * next one. A connection that begins with old sound needs a while for it: when it is lost before, the
 * next one hears all of that sound again, and its words take the place of the first ones.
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
  /** The sound that no words have come for. The next connection gets it first. */
  let unheard: Uint8Array[] = [];

  let client: AsrClient | undefined;
  let connectionId = 0;
  let isReady = false;
  /** By then the present connection has heard the old sound that it began with. */
  let catchesUpAt = 0;
  /** It has given words since, which are those of the newest sound. */
  let isFollowing = false;

  /** The service has refused a connection, and no word has come since. */
  let wasRefused = false;
  /** Ready connections that the service has closed since the last word came. */
  let closings = 0;
  /** Connections in a row that never became ready. */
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
      catchesUpAt = performance.now() + unheard.length * FRAME_MS;
      for (const frame of unheard) client?.sendAudio(frame);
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
      // A service that closes on a long silence would close on the same silence for ever.
      if (isReady && ++closings >= MOST_CLOSINGS) unheard = [];
      ended();
    },
  };

  function answered(text: string, words: string): void {
    if (text.trim()) {
      wasRefused = false;
      closings = 0;
      isFollowing = performance.now() >= catchesUpAt;
      if (isFollowing) unheard = [];
    }
    if (words) events.heard(words);
  }

  /** The closed client says nothing more, so this runs once for each connection. */
  function ended(lastWord?: string): void {
    const isAllHeard = unheard.length === 0;
    const resolved =
      isFollowing || isAllHeard ? transcript.end(lastWord) : transcript.endBeforeRepeat();
    log('debug', 'voice.resolveSegmentTranscript', { resolved });

    const wasReady = isReady;
    disconnect();
    if (finished && isAllHeard) {
      clearTimeout(deadline);
      finished(resolved);
    } else if (finished || !wasReady || !connect()) connectLater();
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
    isReady = isFollowing = false;
  }

  return {
    /** False when not even a first connection can be tried. */
    connect,

    hear(frame: Uint8Array): void {
      if (isReady) client?.sendAudio(frame);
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
        else if (!client && !connect()) connectLater();
      }),

    close(): void {
      clearTimeout(deadline);
      disconnect();
    },
  };
}
