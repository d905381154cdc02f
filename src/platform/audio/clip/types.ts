export interface ClipStatus {
  durationMillis: number;
  /** Decibels below full scale. */
  metering?: number;
}

/** A recording under way. Only the first of `finish` and `discard` counts; neither leaves a file. */
export interface Clip {
  status(): ClipStatus;
  /** Closes the microphone and gives the bytes of an m4a file. */
  finish(): Promise<Uint8Array>;
  discard(): void;
}

export interface ClipRecorder {
  requestPermission(): Promise<boolean>;
  /** A failure leaves the microphone closed. */
  record(): Promise<Clip>;
}
