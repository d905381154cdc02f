import { createStore } from 'zustand/vanilla';
import { errorMessage } from '@/model/failure/errorMessage';
import type { CallFrame } from '@/model/read/readCallFrame';
import { readable } from '@/model/screen/screenModel';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { createSampleAligner } from '@/platform/audio/pcm';
import { DEFAULT_PCM_OPTIONS } from '@/platform/audio/pcmRecorder';
import type {
  AudioFailure,
  CaptureOptions,
  OutputRoute,
  PcmPlayer,
  PcmRecorder,
} from '@/platform/audio/types';
import { notifyVoiceInputInterruption } from '@/voice/voiceInputInterruption';
import {
  type CallLinePorts,
  createCallLine,
  logCallFailure,
  type VoiceChiefStartParams,
} from './callLine';
import { createLevelMeter } from './levelMeter';
import {
  loadVoiceChiefSubtitlePreference,
  saveVoiceChiefSubtitlePreference,
} from './subtitlePreference';
import { mergeVoiceChiefTranscript, type VoiceChiefTranscript } from './transcripts';

export interface CallPorts extends CallLinePorts {
  createRecorder(options: CaptureOptions): PcmRecorder;
  createPlayer(): PcmPlayer;
  vibrate(pattern: number[]): void;
}

/**
 *   connecting ──"ready", sound has started──▶ listening ◀──"status", "audio_start"──▶ speaking,
 *        │                                      ▲    │                                 thinking …
 *        └──socket lost──▶ reconnecting ────────┘    └──socket lost──▶ reconnecting
 *
 *   any ──the service refuses, sound cannot start──▶ error
 *   any ──end, "hang_up", "status", the device fails──▶ ended
 */
export interface VoiceChiefCallState {
  /** The service may name any other. */
  state: string;
  /** A key of the catalog, or a text to be shown as it is. */
  error?: string;
  transcripts: VoiceChiefTranscript[];
  muted: boolean;
  subtitles: boolean;
  outputRoute: OutputRoute;
}

export type VoiceChiefCall = ReturnType<typeof createVoiceChiefCall>;

const HANG_UP_FEEDBACK = [0, 35, 45, 35];

/** One call, from `connect` to `end` or `dispose`. Recorder and player outlast its sockets. */
export function createVoiceChiefCall(ports: CallPorts) {
  const store = createStore<VoiceChiefCallState>(() => ({
    state: 'connecting',
    transcripts: [],
    muted: false,
    subtitles: true,
    outputRoute: 'system',
  }));
  const { getState, setState } = store;
  const recorder = ports.createRecorder({ ...DEFAULT_PCM_OPTIONS, voiceChat: true });
  const player = ports.createPlayer();
  const meter = createLevelMeter();
  const line = createCallLine(ports, {
    frame: receive,
    audio: play,
    reconnecting() {
      dropResponse();
      setState({ state: 'reconnecting', error: undefined });
    },
  });

  let params: VoiceChiefStartParams = {};
  let response: { id: string; wholeSamples(chunk: Uint8Array): Uint8Array } | undefined;
  /** No player will start for this socket, so nothing may pile up for one. */
  let cannotPlay = false;
  let hasChosenSubtitles = false;
  let isOver = false;
  let hangUp: ReturnType<typeof setTimeout> | undefined;

  const followActivity = () => meter.turn(getAppActivity() === 'active');
  const subscriptions = [
    subscribeAppActivity(followActivity),
    recorder.onFrame((frame) => {
      const { muted } = getState();
      meter.hear(muted ? null : frame);
      if (!muted) line.sendAudio(frame);
    }),
    recorder.onError((failure) => breakOff('recorder_error', failure)),
    player.onError((failure) => breakOff('player_error', failure)),
    player.onComplete((responseId) => {
      if (response?.id === responseId) response = undefined;
      line.say({ type: 'playback_complete', responseId });
    }),
  ];
  followActivity();
  loadVoiceChiefSubtitlePreference().then(
    (subtitles) => hasChosenSubtitles || setState({ subtitles }),
    () => {},
  );

  function fail(event: string, message: string, details?: object) {
    logCallFailure(event, { ...details, message });
    setState({ state: 'error', error: message });
  }

  function breakOff(event: string, { message }: AudioFailure) {
    fail(event, message);
    void end();
  }

  function dropResponse() {
    response = undefined;
    player.flush();
  }

  /**
   * A sequence that has gone stale only stops. What it has started serves its successor, or is
   * stopped by the call's end, which recorder and player take in order.
   */
  async function startAudio(sampleRate: number) {
    const isCurrent = line.watchSocket();
    let plays = false;
    cannotPlay = false;
    try {
      const allowed = await recorder.requestPermission();
      if (!isCurrent()) return;
      if (!allowed) throw new Error('microphone_permission_denied');
      await player.start(sampleRate);
      plays = true;
      if (!isCurrent()) return;
      await recorder.start();
      if (!isCurrent()) return;
      await player.setOutputRoute(getState().outputRoute);
      // The person may have been asked for long, and what the service has said since then holds.
      if (!isCurrent() || line.isBarred()) return;
      setState({ state: response ? 'speaking' : 'listening' });
    } catch (error) {
      if (!isCurrent()) return;
      cannotPlay = !plays;
      if (cannotPlay) dropResponse();
      fail('audio_start_error', errorMessage(error));
    }
  }

  function play(chunk: Uint8Array) {
    if (!response) return;
    const bytes = response.wholeSamples(chunk);
    meter.hear(bytes);
    try {
      player.enqueue(response.id, bytes);
    } catch (error) {
      fail('playback_enqueue_error', errorMessage(error), { responseId: response.id });
    }
  }

  function receive(frame: CallFrame) {
    switch (frame.type) {
      case 'ready':
        setState({ error: undefined });
        return void startAudio(frame.outputSampleRate);
      case 'status':
        return setState({ state: frame.state });
      case 'audio_start':
        if (cannotPlay) return;
        response = { id: frame.responseId, wholeSamples: createSampleAligner() };
        return setState({ state: 'speaking' });
      case 'audio_done':
        return player.finish(frame.responseId);
      case 'audio_cancel':
        return response?.id === frame.responseId ? dropResponse() : player.flush();
      case 'input_transcript':
      case 'output_transcript': {
        const role = frame.type === 'input_transcript' ? 'user' : 'chief';
        const transcripts = mergeVoiceChiefTranscript(getState().transcripts, { ...frame, role });
        return setState({ transcripts });
      }
      case 'hang_up':
        clearTimeout(hangUp);
        hangUp = setTimeout(() => end({ feedback: true }), Math.max(frame.delayMs, 0));
        return;
      case 'error':
        return setState({ state: 'error', error: frame.message || undefined });
    }
  }

  function connect(startParams: VoiceChiefStartParams, token: string) {
    if (isOver) return;
    params = startParams;
    notifyVoiceInputInterruption('voice-chief-call-starting');
    clearTimeout(hangUp);
    dropResponse();
    line.dial(params, token);
  }

  /** Lets go of everything without a word to the service. */
  async function dispose() {
    if (isOver) return;
    isOver = true;
    clearTimeout(hangUp);
    for (const unsubscribe of subscriptions) unsubscribe();
    line.close();
    meter.turn(false);
    await Promise.allSettled([recorder.stop(), player.stop()]);
  }

  async function end({ feedback = false } = {}) {
    if (isOver) return;
    line.say({ type: 'end' });
    await dispose();
    if (feedback) ports.vibrate(HANG_UP_FEEDBACK);
    setState({ state: 'ended' });
  }

  return {
    ...readable(store),
    meter: meter.level,
    connect,
    end,
    dispose,

    /** A call that is ending keeps its last socket, and its time to hang up. */
    renewToken(token: string) {
      if (!line.isBarred()) connect(params, token);
    },

    toggleMute: () => setState({ muted: !getState().muted }),

    setSubtitles(subtitles: boolean) {
      hasChosenSubtitles = true;
      setState({ subtitles });
      saveVoiceChiefSubtitlePreference(subtitles).catch(() => {});
    },

    /** Fails, and leaves the route as it was, when the device refuses. */
    async setOutputRoute(outputRoute: OutputRoute) {
      if (isOver) return;
      await player.setOutputRoute(outputRoute);
      setState({ outputRoute });
    },
  };
}
