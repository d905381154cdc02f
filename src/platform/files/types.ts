export interface CachedFile {
  name: string;
  /** Bytes. */
  size: number;
  /** Epoch milliseconds. Null if the system doesn't report the time. */
  modifiedAt: number | null;
}

/** A folder in the app's cache, created at its first use. The system may delete its files at any time. */
export interface CacheFolder {
  readonly uri: string;
  /** The files in this folder, but not in its subfolders. */
  list(): Promise<CachedFile[]>;
  find(name: string): Promise<CachedFile | null>;
  /** Replaces a file of that name. */
  write(name: string, content: Uint8Array<ArrayBuffer> | string): Promise<void>;
  appendBase64(name: string, data: string): Promise<void>;
  /** The address for reading the file. */
  uriOf(name: string): Promise<string>;
  /**
   * The address for showing the file as a picture. The address changes when the file changes, because image
   * views cache pictures by their address.
   */
  imageUriOf(name: string): Promise<string>;
  /** Gives a file another name, and replaces a file that has this name. */
  rename(name: string, newName: string): Promise<void>;
  /** Does nothing if there is no such file. */
  remove(name: string): Promise<void>;
  /** Deletes everything in the folder that can be deleted. */
  clear(): Promise<void>;
}

/** A file of the cache that is shared or saved outside the app. */
export interface OutgoingFile {
  /** The result of `uriOf`. */
  uri: string;
  name: string;
  mimeType: string;
}
