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
/** When the service has closed this many connections on the same sound, the sound is given up. */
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
 * Sound is kept until words have come for it. When a connection is lost, the next one begins with the
 * sound that is still kept, and needs a while for that. If it is lost before it has caught up, the one
 * after it gets all of this sound again, and its words replace the first ones.
 *
 * `finish` ends this as soon as all sound has been heard. Until then connections are still tried, each
 * 0.5 s after the last. After 15 s the missing words are given up.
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
  /** When the present connection will have heard the old sound that it began with. */
  let catchesUpAt = 0;
  /** The present connection has caught up, and its words are those of the newest sound. */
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
      // A service that closes after a long silence would otherwise get the same silence again for ever.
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

    /**
     * Returns all words when the service has sent the last of them. Never settles after `failed` or
     * `close`.
     */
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
