import type { ScreenModel } from '@/model/screen/screenModel';

export type VoicePhase = 'idle' | 'listening' | 'refining' | 'error';

export interface VoiceDraftState {
  phase: VoicePhase;
  /**
   * Why the dictation has failed. During the dictation, this says why the last connection was lost, and is
   * empty again when the next connection is ready. `describeDictationError` gives the text for a person.
   */
  error: string;
  /** The dictated text without the draft around it. */
  transcript: string;
  /** Whether a sent message is still in the composer, because its last words or files are on their way. */
  isSending: boolean;
}

export interface VoiceMeter {
  /** From 0, silence, to 1. */
  meterLevel: number;
  durationMillis: number;
}

/** The composer that a dictation writes into. */
export interface VoiceDraftTarget {
  currentDraft(): string;
  /** Calls back when the draft may have changed. */
  subscribe(listener: () => void): () => void;
  /** Replaces the whole draft. */
  write(text: string): void;
  /** Resolves once no input method is composing a word in the composer. */
  whenWritten(): Promise<void>;
  /**
   * Resolves when all else that a message needs has arrived, such as the files that the person has chosen; to false if
   * something is missing. Undefined if nothing is on its way.
   */
  awaitedRest(): Promise<boolean> | undefined;
  /** Called when a dictation is over and all its words are in the draft. */
  onDictated(): void;
}

/**
 * The dictations of one conversation. As in any model, `start` and `stop` belong to the screen, and not to a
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
  /**
   * Resolves to true if the microphone was opened. The last words of an earlier dictation may still be on their way.
   */
  startRecording(): Promise<boolean>;
  /**
   * Closes the microphone. Resolves when the last words are in the composer, to false if words are missing.
   * `skipRefine`: the service shall not improve the text.
   */
  stopRecording(options?: { skipRefine?: boolean }): Promise<boolean>;
  /**
   * For the "send" button. If nothing is on its way, `deliver` is called at once. Otherwise this closes the microphone,
   * and calls `deliver` when all words and files of the message are in the composer. `deliver` is never called if
   * something is missing, or if the person changes the message or presses "send" again before that.
   *
   * `deliver` gets the length of the message. What was written since may stand behind it. It returns undefined if the
   * message can't be sent.
   */
  send(deliver: (length: number) => unknown): Promise<unknown>;
  /**
   * To be called when the composer is out of sight. Closes the microphone. The promise resolves when the
   * last words and files are in the composer, and a message that waited for them was delivered. Returns undefined if
   * there is nothing to wait for.
   */
  leave(): Promise<unknown> | undefined;
  /** To be called when the conversation is in front. Call the returned function when the person leaves it. */
  focus(): () => void;
  clearError(): void;
  /** Returns why a dictation has failed, if the person was not told yet. The caller tells them. Otherwise empty. */
  takeFailure(): string;
}
