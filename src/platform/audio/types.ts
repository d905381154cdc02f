/** "system" is where the phone itself sends a conversation: earpiece or headset. */
export type OutputRoute = 'system' | 'speaker';

export interface AudioFailure {
  message: string;
}

export interface CaptureOptions {
  sampleRate: number;
  frameDurationMs: number;
  /** Capture for a conversation, while the other side is being played. */
  voiceChat?: boolean;
}

/** Frames are 16-bit signed little-endian samples, mono. Listeners outlast stops and starts. */
export interface PcmRecorder {
  isAvailable(): boolean;
  requestPermission(): Promise<boolean>;
  /** Starts and stops take effect in the order of their calls, those of all recorders together. */
  start(): Promise<void>;
  /** Never fails. No frame comes after the call, also when a start is still under way. */
  stop(): Promise<void>;
  onFrame(listener: (frame: Uint8Array) => void): () => void;
  /** The capture has ended by itself. */
  onError(listener: (failure: AudioFailure) => void): () => void;
}

/** Plays 16-bit signed little-endian samples, mono. What is queued before `start` waits for it. */
export interface PcmPlayer {
  /** A player that runs keeps its rate. */
  start(sampleRate: number): Promise<void>;
  stop(): Promise<void>;
  enqueue(responseId: string, bytes: Uint8Array): void;
  /** No more of this response will come. */
  finish(responseId: string): void;
  /** Silence at once. What is discarded never completes. */
  flush(): void;
  setOutputRoute(route: OutputRoute): Promise<void>;
  /** The last sample of a finished response has been played. */
  onComplete(listener: (responseId: string) => void): () => void;
  onError(listener: (failure: AudioFailure) => void): () => void;
}

export interface MicrophoneEvents {
  /**
   * They come in any length, and not always at the rate that was asked for. While another app has the
   * sound, none come.
   */
  samples(samples: Float32Array, sampleRate: number): void;
  failed(failure: AudioFailure): void;
}

export interface AudioOutput {
  /** The output's own clock, in seconds. */
  now(): number;
  /** Gives the function that silences these samples; `ended` is then not called. */
  play(samples: Float32Array<ArrayBuffer>, at: number, ended: () => void): () => void;
  close(): Promise<void>;
}

export interface OutputEvents {
  failed(failure: AudioFailure): void;
  /** Another app has taken the sound, or given it back. May come before the output is open. */
  silenced(isSilenced: boolean): void;
}

/** The little that phone and browser do differently. Recorder and player are built on it. */
export interface AudioDevice {
  canCapture(): boolean;
  requestPermission(): Promise<boolean>;
  /** Gives the function that closes it. A failure leaves nothing open. */
  openMicrophone(options: CaptureOptions, events: MicrophoneEvents): Promise<() => Promise<void>>;
  openOutput(sampleRate: number, events: OutputEvents): Promise<AudioOutput>;
  setOutputRoute(route: OutputRoute): Promise<void>;
}
