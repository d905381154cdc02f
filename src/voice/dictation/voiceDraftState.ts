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
   * Why the dictation has failed. During the dictation, this says why the last connection was lost, and is
   * empty again when the next connection is ready. `describeDictationError` gives the text for a person.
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

/** The composer that a dictation writes into. */
export interface VoiceDraftTarget {
  currentDraft(): string;
  /**
   * Calls back when the draft may have changed. If somebody else has changed it, the dictation ends, because
   * it would overwrite that change.
   */
  subscribe(listener: () => void): () => void;
  /** The whole text that the composer must show now. */
  onListeningTextChange(text: string): void;
  onDraftReady(result: VoiceDraftResult): void;
}

/**
 * The dictation of one conversation. As in any model, `start` and `stop` belong to the screen, and not to a
 * recording.
 */
export interface VoiceDraft extends ScreenModel<VoiceDraftState> {
  start(): void;
  stop(): void;
  /**
   * The meter changes 25 times a second. It is not part of the state, so that each change redraws only the
   * bars.
   */
  meter: ScreenModel<VoiceMeter>;
  /** Resolves to true if the microphone was opened. */
  startRecording(): Promise<boolean>;
  /**
   * Resolves to null if nothing was dictated, if the last words were not recognised, or if the answer has
   * failed or is not needed any more.
   */
  stopRecording(options?: { skipRefine?: boolean }): Promise<VoiceDraftResult | null>;
  /** Ends a start, a recording or a refinement at once. The composer keeps the text that it shows. */
  cancelRecording(): void;
  /**
   * To be called when the composer is out of sight. Closes the microphone. The promise resolves when the
   * last words are in the composer. Returns undefined if there is nothing to wait for.
   */
  leave(): Promise<unknown> | undefined;
  clearError(): void;
}
