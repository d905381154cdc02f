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
  /** The chat's session or, in a room, the room's id. */
  sessionId: string;
  /** False in a room: the service neither refines the words nor takes a clip. */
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
 * One dictation, from the press on the microphone to its result. What comes from an earlier one is
 * ignored.
 */
interface Run {
  started?: Promise<boolean>;
  capture?: Capture;
  /** What the composer held when the microphone opened. */
  baseDraft: string;
  /** What this dictation has put into the composer. Another text there was written by somebody else. */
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
 * A cancel, a starting call and the model's own end lead to idle from anywhere, and leave the
 * composer with what it shows.
 */
export function createVoiceDraft(
  { sessionId, sessionDraftEnabled = true }: VoiceDraftOptions,
  target: VoiceDraftTarget,
  ports: VoiceDraftPorts,
): VoiceDraft {
  const store = createStore<VoiceDraftState>(() => IDLE);
  const meter = createStore(() => SILENCE);
  const phase = () => store.getState().phase;
  let current: Run | undefined;
  let stopWatching: (() => void) | undefined;
  /** The composer is out of sight, so nobody sees a failure that comes now. */
  let isLeft = false;
  const failureKey = () => `${ports.accountId()} ${sessionId}`;

  function end(state: Partial<VoiceDraftState>, result: VoiceDraftResult | null = null): void {
    const run = current;
    current = undefined;
    run?.capture?.abandon();
    meter.setState(SILENCE);
    store.setState(state);
    if (result) target.onDraftReady(result);
    run?.settle?.(result);
  }

  const fail = (error: string) => end({ phase: 'error', error });

  function show(run: Run, transcript: string): void {
    if (run !== current) return;
    run.shown = undefined;
    target.onListeningTextChange(mergeVoiceTranscriptIntoDraft(run.baseDraft, transcript));
    run.shown = target.currentDraft();
    store.setState({ transcript });
  }

  /** Opens the microphone, or returns the reason why that is impossible. */
  async function openCapture(run: Run): Promise<Capture | string> {
    const owner = {
      isWanted: () => run === current,
      metered: (change: Partial<VoiceMeter>) => meter.setState(change),
      heard: (transcript: string) => show(run, transcript),
      troubled: (error: string) => store.setState({ error }),
      failed(error: string) {
        if (run === current) fail(error);
      },
    };
    const live = await startLiveCapture(sessionId, owner, ports);
    if (live || !sessionDraftEnabled || run !== current) return live ?? 'voice_recording_failed';
    return startClipCapture(owner, ports.clipRecorder).then(
      (clip) => clip ?? 'voice_permission_denied',
      () => 'voice_recording_failed',
    );
  }

  async function begin(run: Run): Promise<boolean> {
    const isAllowed = await ports.askConsent();
    if (run !== current) return false;
    if (!isAllowed) {
      current = undefined;
      return false;
    }
    store.setState(IDLE);

    const capture = await openCapture(run);
    if (typeof capture === 'string') {
      if (run === current) fail(capture);
      return false;
    }
    if (run !== current) {
      capture.abandon();
      return false;
    }
    run.capture = capture;
    run.baseDraft = run.shown = target.currentDraft();
    store.setState({ phase: 'listening' });
    return true;
  }

  async function finalize(run: Run, transcript: string): Promise<VoiceDraftResult | null> {
    if (!transcript) return null;
    const { baseDraft: currentDraft } = run;
    show(run, transcript);
    if (!sessionDraftEnabled) return localVoiceDraft(currentDraft, transcript);
    if (run !== current) return null;
    // Without the clean-up a live dictation stays "listening", which locks the input until the answer.
    const cleanup = !run.skipRefine;
    if (cleanup) store.setState({ phase: 'refining' });
    return ports.client.finalizeText({ sessionId, currentDraft, transcript, cleanup });
  }

  async function submitClip(run: Run, clip: Uint8Array): Promise<VoiceDraftResult | null> {
    const { baseDraft } = run;
    const answer = await ports.client.createDraft({
      sessionId,
      currentDraft: baseDraft,
      audioBase64: bytesToBase64(clip),
      audioMimeType: 'audio/m4a',
    });
    if (run.skipRefine) return finalize(run, answer.transcript.trim());
    const draft = finalizeVoiceDraft({ ...answer, baseDraft, refinedDraft: answer.draft });
    return { ...answer, draft };
  }

  async function conclude(run: Run, capture: Capture): Promise<void> {
    let result: VoiceDraftResult | null;
    try {
      const captured = await capture.finish();
      if (run !== current) return;
      result = await ('clip' in captured
        ? submitClip(run, captured.clip)
        : finalize(run, captured.transcript));
    } catch {
      if (run === current) fail('voice_processing_failed');
      return;
    }
    if (run === current) end({ ...IDLE, transcript: result?.transcript ?? '' }, result);
  }

  function cancelRecording(): void {
    if (isDictating(phase())) end({ phase: 'idle', error: '' });
    else current = undefined;
  }

  const stopRecording: VoiceDraft['stopRecording'] = ({ skipRefine = false } = {}) => {
    const run = current;
    if (!run?.capture || phase() !== 'listening') return Promise.resolve(null);
    run.skipRefine ||= skipRefine;
    if (run.stopped) return run.stopped;

    run.stopped = new Promise((resolve) => {
      run.settle = resolve;
    });
    void conclude(run, run.capture);
    meter.setState(SILENCE);
    if (!run.capture.isLive) store.setState({ phase: 'refining' });
    return run.stopped;
  };

  function leave(): Promise<unknown> | undefined {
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
      const run = current;
      run.started ??= begin(run);
      return run.started;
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
          // A start is left alone, since Android's question for the permission puts the app in the
          // background.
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
