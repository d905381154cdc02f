/** The versions in an update's manifest. */
export interface UpdateManifest {
  shellVersion?: string;
  deliveryVersion?: string;
  otaVersionSuffix?: string;
}

export interface UpdatesState {
  checking: boolean;
  available: boolean;
  downloading: boolean;
  /** From 0 to 1. */
  progress?: number;
  /** Downloaded, and waiting for the next start. */
  pending: boolean;
  /** The last check or download has failed. */
  failed: boolean;
  /** A check has finished since the app's start, whatever it found. */
  checked: boolean;
  availableManifest?: UpdateManifest;
  downloadedManifest?: UpdateManifest;
}

/** `found` without a manifest is the order to go back to the code of the installed package. */
export interface UpdateAnswer {
  found: boolean;
  manifest?: UpdateManifest;
}

/** Updates of the app's own code, over the air. */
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
