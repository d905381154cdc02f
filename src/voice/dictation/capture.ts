import type { VoiceMeter } from './voiceDraftState';

/** What a capture has got: words that were recognised on the way, or a clip that nobody has heard. */
type Captured = { transcript: string } | { clip: Uint8Array };

/** An open microphone. */
export interface Capture {
  /** Whether words appear while the person speaks. */
  isLive: boolean;
  /** Closes the microphone. */
  finish(): Promise<Captured>;
  /** Ends all that is left of it; also after `finish`, which may then never settle. */
  abandon(): void;
}

export interface CaptureOwner {
  /** A start asks this after each of its waits, since the person may have gone on meanwhile. */
  isWanted(): boolean;
  metered(meter: Partial<VoiceMeter>): void;
}
