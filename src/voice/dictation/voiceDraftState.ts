import type { ScreenModel } from '@/model/screen/screenModel';

export type VoicePhase = 'idle' | 'listening' | 'refining' | 'error';

export interface VoiceDraftResult {
  /** The dictated text alone. */
  transcript: string;
  /** The whole text that the composer is to show. */
  draft: string;
  /** "new" or "append"; the service also knows "edit" and "clarify". */
  intent: string;
  model: string;
}

export interface VoiceDraftState {
  phase: VoicePhase;
  /**
   * Why the dictation has failed. While it listens, this is why the last connection dropped; empty once
   * the next one is ready. `describeDictationError` gives the text for a person.
   */
  error: string;
  /** The dictated text without the draft around it. */
  transcript: string;
}

export interface VoiceMeter {
  /** From 0, silence, to 1. */
  meterLevel: number;
  durationMillis: number;
}

/** The composer that is dictated into. */
export interface VoiceDraftTarget {
  currentDraft(): string;
  /**
   * Calls back when the draft may have changed. A change by anybody else ends the dictation, which
   * would overwrite that change.
   */
  subscribe(listener: () => void): () => void;
  /** The whole text that the composer must show now. */
  onListeningTextChange(text: string): void;
  onDraftReady(result: VoiceDraftResult): void;
}

/** The dictation of one conversation. Its owner starts and stops it like any model. */
export interface VoiceDraft extends ScreenModel<VoiceDraftState> {
  start(): void;
  stop(): void;
  /** Changes 25 times a second, so it is apart from the state: only the bars follow it. */
  meter: ScreenModel<VoiceMeter>;
  /** True when capture has begun. */
  startRecording(): Promise<boolean>;
  /**
   * Null when nothing was dictated, when the last words were not recognised, and when the answer failed
   * or is no longer wanted.
   */
  stopRecording(options?: { skipRefine?: boolean }): Promise<VoiceDraftResult | null>;
  /** Ends a start, a capture or a refinement at once. The composer keeps what it shows. */
  cancelRecording(): void;
  /**
   * To be called when the composer is out of sight. The microphone closes, and the words that were said
   * still arrive. Settles when they are here; undefined if none are on their way.
   */
  leave(): Promise<unknown> | undefined;
  clearError(): void;
}
