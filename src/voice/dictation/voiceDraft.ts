import { createStore } from 'zustand/vanilla';
import { readable } from '@/model/screen/screenModel';
import { endAll, whenever } from '@/model/screen/whenever';
import { bytesToBase64 } from '@/model/text/base64';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import type { ClipRecorder } from '@/platform/audio/clip/types';
import type { Capture } from './capture';
import { startClipCapture } from './clipCapture';
import { type LiveCapturePorts, startLiveCapture } from './liveCapture';
import { finalizeVoiceDraft, isDictating, mergeVoiceTranscriptIntoDraft } from './transcriptRules';
import { localVoiceDraft, type VoiceAccountClient } from './voiceAccountClient';
import type {
  VoiceDraft,
  VoiceDraftResult,
  VoiceDraftState,
  VoiceDraftTarget,
  VoiceMeter,
} from './voiceDraftState';

interface VoiceDraftOptions {
  /** The id of the chat's session or, in a room, the id of the room. */
  sessionId: string;
  /** False in a room: there the service neither refines words nor accepts a clip. */
  sessionDraftEnabled?: boolean;
}

export interface VoiceDraftPorts extends LiveCapturePorts {
  accountId(): string | undefined;
  askConsent(): Promise<boolean>;
  subscribeInterruption(listener: () => void): () => void;
  clipRecorder: ClipRecorder;
  client: VoiceAccountClient;
}

/**
 * One dictation, from the press on the microphone to its result. Results of earlier dictations are ignored.
 */
interface Dictation {
  started?: Promise<boolean>;
  capture?: Capture;
  /** The composer's text when the microphone opened. */
  baseDraft: string;
  /**
   * The composer's text with the dictated words. If the composer has another text, somebody has changed it,
   * and the dictation ends. Undefined while the dictation itself changes the text.
   */
  shown?: string;
  skipRefine: boolean;
  stopped?: Promise<VoiceDraftResult | null>;
  settle?(outcome: VoiceDraftResult | null): void;
}

const IDLE: VoiceDraftState = { phase: 'idle', error: '', transcript: '' };
const SILENCE: VoiceMeter = { meterLevel: 0, durationMillis: 0 };

/** Why dictations failed after their conversation was closed, by account and conversation. */
const unseenFailures = new Map<string, string>();

/**
 *   idle, error ──start: consent, microphone──▶ listening ──stop──▶ refining ──answer──▶ idle
 *        │                                       │    │               │
 *        └─no microphone─▶ error ◀─it fails──────┘    │               └─a clip fails──▶ error
 *                                                     └─no words, or `skipRefine`──▶ idle
 *
 * `cancelRecording`, the start of a call and `stop` lead to idle from every phase. The composer then
 * keeps the text that it shows.
 */
export function createVoiceDraft(
  { sessionId, sessionDraftEnabled = true }: VoiceDraftOptions,
  target: VoiceDraftTarget,
  ports: VoiceDraftPorts,
): VoiceDraft {
  const store = createStore<VoiceDraftState>(() => IDLE);
  const meter = createStore(() => SILENCE);
  const phase = () => store.getState().phase;
  let current: Dictation | undefined;
  let stopWatching: (() => void) | undefined;
  /** Whether the composer is out of sight, so that nobody would see a failure. */
  let isLeft = false;
  const failureKey = () => `${ports.accountId()} ${sessionId}`;

  function end(state: Partial<VoiceDraftState>, result: VoiceDraftResult | null = null): void {
    const dictation = current;
    current = undefined;
    dictation?.capture?.abandon();
    meter.setState(SILENCE);
    store.setState(state);
    if (result) target.onDraftReady(result);
    dictation?.settle?.(result);
  }

  const fail = (error: string) => end({ phase: 'error', error });

  function show(dictation: Dictation, transcript: string): void {
    if (dictation !== current) return;
    dictation.shown = undefined;
    target.onListeningTextChange(mergeVoiceTranscriptIntoDraft(dictation.baseDraft, transcript));
    dictation.shown = target.currentDraft();
    store.setState({ transcript });
  }

  /** Opens the microphone, or returns the reason why that is impossible. */
  async function openCapture(dictation: Dictation): Promise<Capture | string> {
    const owner = {
      isWanted: () => dictation === current,
      metered: (change: Partial<VoiceMeter>) => meter.setState(change),
      heard: (transcript: string) => show(dictation, transcript),
      troubled: (error: string) => store.setState({ error }),
      failed(error: string) {
        if (dictation === current) fail(error);
      },
      microphoneLost: () => owner.failed('voice_microphone_lost'),
    };
    const live = await startLiveCapture(sessionId, owner, ports);
    if (live || !sessionDraftEnabled || dictation !== current)
      return live ?? 'voice_recording_failed';
    return startClipCapture(owner, ports.clipRecorder).then(
      (clip) => clip ?? 'voice_permission_denied',
      () => 'voice_recording_failed',
    );
  }

  async function begin(dictation: Dictation): Promise<boolean> {
    const isAllowed = await ports.askConsent();
    if (dictation !== current) return false;
    if (!isAllowed) {
      current = undefined;
      return false;
    }
    store.setState(IDLE);

    const capture = await openCapture(dictation);
    if (typeof capture === 'string') {
      if (dictation === current) fail(capture);
      return false;
    }
    if (dictation !== current) {
      capture.abandon();
      return false;
    }
    dictation.capture = capture;
    dictation.baseDraft = dictation.shown = target.currentDraft();
    store.setState({ phase: 'listening' });
    return true;
  }

  async function finalize(
    dictation: Dictation,
    transcript: string,
  ): Promise<VoiceDraftResult | null> {
    if (!transcript) return null;
    const { baseDraft: currentDraft } = dictation;
    show(dictation, transcript);
    if (!sessionDraftEnabled) return localVoiceDraft(currentDraft, transcript);
    if (dictation !== current) return null;
    // Without a refinement the phase stays "listening". This locks the input until the answer has
    // arrived.
    const cleanup = !dictation.skipRefine;
    if (cleanup) store.setState({ phase: 'refining' });
    return ports.client.finalizeText({ sessionId, currentDraft, transcript, cleanup });
  }

  async function submitClip(
    dictation: Dictation,
    clip: Uint8Array,
  ): Promise<VoiceDraftResult | null> {
    const { baseDraft } = dictation;
    const answer = await ports.client.createDraft({
      sessionId,
      currentDraft: baseDraft,
      audioBase64: bytesToBase64(clip),
      audioMimeType: 'audio/m4a',
    });
    if (dictation.skipRefine) return finalize(dictation, answer.transcript.trim());
    const draft = finalizeVoiceDraft({ ...answer, baseDraft, refinedDraft: answer.draft });
    return { ...answer, draft };
  }

  async function conclude(dictation: Dictation, capture: Capture): Promise<void> {
    let result: VoiceDraftResult | null;
    try {
      const captured = await capture.finish();
      if (dictation !== current) return;
      result = await ('clip' in captured
        ? submitClip(dictation, captured.clip)
        : finalize(dictation, captured.transcript));
    } catch {
      if (dictation === current) fail('voice_processing_failed');
      return;
    }
    if (dictation === current) end({ ...IDLE, transcript: result?.transcript ?? '' }, result);
  }

  function cancelRecording(): void {
    if (isDictating(phase())) end({ phase: 'idle', error: '' });
    else current = undefined;
  }

  const stopRecording: VoiceDraft['stopRecording'] = ({ skipRefine = false } = {}) => {
    const dictation = current;
    if (!dictation?.capture || phase() !== 'listening') return Promise.resolve(null);
    dictation.skipRefine ||= skipRefine;
    if (dictation.stopped) return dictation.stopped;

    dictation.stopped = new Promise((resolve) => {
      dictation.settle = resolve;
    });
    void conclude(dictation, dictation.capture);
    meter.setState(SILENCE);
    if (!dictation.capture.isLive) store.setState({ phase: 'refining' });
    return dictation.stopped;
  };

  function leave(): Promise<unknown> | undefined {
    // A failure that is on the screen already need not be shown again later.
    isLeft ||= phase() !== 'error';
    if (current?.capture) void stopRecording();
    else cancelRecording();
    return current?.stopped;
  }

  return {
    ...readable(store),
    meter: readable(meter),
    stopRecording,
    cancelRecording,
    leave,

    async startRecording() {
      if (!sessionId || !stopWatching || phase() === 'listening') return false;
      if (phase() === 'refining') cancelRecording();
      isLeft = false;
      current ??= { baseDraft: '', skipRefine: false };
      const dictation = current;
      dictation.started ??= begin(dictation);
      return dictation.started;
    },

    clearError(): void {
      if (phase() === 'error') store.setState({ phase: 'idle', error: '' });
    },

    start(): void {
      stopWatching = endAll(
        ports.subscribeInterruption(cancelRecording),
        target.subscribe(() => {
          const shown = current?.shown;
          if (shown !== undefined && shown !== target.currentDraft()) cancelRecording();
        }),
        whenever(
          [store, { subscribe: subscribeAppActivity }],
          // Only while listening: Android's question for the permission puts the app in the background
          // too, and must not cancel the start.
          () => [phase() === 'listening' && getAppActivity() === 'background'],
          ([isUnseen]) => isUnseen && leave(),
        ),
      );
      const error = unseenFailures.get(failureKey());
      unseenFailures.delete(failureKey());
      if (error) store.setState({ phase: 'error', error });
    },
    stop(): void {
      stopWatching?.();
      stopWatching = undefined;
      if (isLeft && phase() === 'error') unseenFailures.set(failureKey(), store.getState().error);
      end(IDLE);
    },
  };
}
