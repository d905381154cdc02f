import type { VoiceMeter } from './voiceDraftState';

/** The result of a recording: its recognised words, or a clip that the service still has to recognise. */
type Captured = { transcript: string } | { clip: Uint8Array };

/** An open microphone. */
export interface Capture {
  /** Whether words appear while the person speaks. */
  isLive: boolean;
  /** Closes the microphone. */
  finish(): Promise<Captured>;
  /**
   * Stops everything at once. If this is called after `finish`, the promise of `finish` may never
   * resolve.
   */
  abandon(): void;
}

export interface CaptureOwner {
  /**
   * Whether the dictation still needs the capture. Checked after each wait, because the person may cancel the
   * dictation meanwhile.
   */
  isWanted(): boolean;
  metered(meter: Partial<VoiceMeter>): void;
  /**
   * The microphone was unplugged or withdrawn, and is closed now. `finish` still resolves with the words that it has
   * heard.
   */
  microphoneLost(): void;
}
