import type { VoiceMeter } from './voiceDraftState';

/** The result of a capture: words that were recognised on the way, or a clip that nobody has heard yet. */
type Captured = { transcript: string } | { clip: Uint8Array };

/** An open microphone. */
export interface Capture {
  /** Whether words appear while the person speaks. */
  isLive: boolean;
  /** Closes the microphone. */
  finish(): Promise<Captured>;
  /**
   * Ends everything that the capture still does. After `finish` this is possible too; `finish` may then
   * never settle.
   */
  abandon(): void;
}

export interface CaptureOwner {
  /** A start asks this after each of its waits, since the person may have gone on meanwhile. */
  isWanted(): boolean;
  metered(meter: Partial<VoiceMeter>): void;
}
