/** What an update says of its own version. */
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
  /** A check has ended since the app's start, whatever it found. */
  checked: boolean;
  availableManifest?: UpdateManifest;
  downloadedManifest?: UpdateManifest;
}

/** The order to go back to the code of the installed package is an update without a manifest. */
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
  /** Starts the app anew, with a downloaded update if there is one. */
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
