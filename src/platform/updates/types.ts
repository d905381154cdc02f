export interface UpdateManifest {
  /** The version in the update's `app.json`. */
  shellVersion?: string;
  /** If set, the app shows only this version. */
  deliveryVersion?: string;
  /** Tells updates with the same `shellVersion` apart. */
  otaVersionSuffix?: string;
}

export interface UpdatesState {
  checking: boolean;
  available: boolean;
  downloading: boolean;
  /** From 0 to 1. */
  progress?: number;
  /** Whether a downloaded update waits for the next start. */
  pending: boolean;
  failed: boolean;
  /** Whether a check has finished since the app's start, whatever its result. */
  checked: boolean;
  availableManifest?: UpdateManifest;
  downloadedManifest?: UpdateManifest;
}

/** `found` without a manifest means that the app has to go back to the code in the installed package. */
export interface UpdateAnswer {
  found: boolean;
  manifest?: UpdateManifest;
}

/** Updates of the app's own code, which are downloaded without a store (_over the air_, "OTA"). */
export interface Updates {
  enabled: boolean;
  getState(): UpdatesState;
  subscribe(listener: () => void): () => void;
  check(): Promise<UpdateAnswer>;
  fetch(): Promise<UpdateAnswer>;
  /** Restarts the app, with a downloaded update if there is one. */
  reload(): Promise<void>;
}

export const UPDATES_AT_REST: UpdatesState = {
  checking: false,
  available: false,
  downloading: false,
  pending: false,
  failed: false,
  checked: false,
};
