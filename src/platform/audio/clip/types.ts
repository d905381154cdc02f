export interface ClipStatus {
  durationMillis: number;
  /** The volume in decibels. 0 is full scale, all other values are negative. */
  metering?: number;
}

/** A running recording. The first call of `finish` or `discard` ends it, and leaves no file behind. */
export interface Clip {
  status(): ClipStatus;
  /** Closes the microphone and returns the bytes of an m4a file. */
  finish(): Promise<Uint8Array>;
  discard(): void;
}

export interface ClipRecorder {
  requestPermission(): Promise<boolean>;
  /** Opens the microphone and begins a recording. If this fails, the microphone is closed again. */
  record(): Promise<Clip>;
}
