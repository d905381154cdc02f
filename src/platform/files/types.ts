export interface CachedFile {
  name: string;
  /** Bytes. */
  size: number;
  /** Epoch milliseconds; null when the system does not tell. */
  modifiedAt: number | null;
}

/** A folder in the app's cache. It is made when it is needed, and the system may empty it. */
export interface CacheFolder {
  readonly uri: string;
  /** Its files, without folders. */
  list(): Promise<CachedFile[]>;
  find(name: string): Promise<CachedFile | null>;
  /** Replaces a file of that name. */
  write(name: string, content: Uint8Array<ArrayBuffer> | string): Promise<void>;
  appendBase64(name: string, data: string): Promise<void>;
  /** For reading the file. */
  uriOf(name: string): Promise<string>;
  /** For drawing it. Changes with the file, because image views remember pictures by address. */
  imageUriOf(name: string): Promise<string>;
  /** A missing file is no failure. */
  remove(name: string): Promise<void>;
  /** Deletes everything in it that can be deleted. */
  clear(): Promise<void>;
}

/** A file of the cache on its way out of the app. */
export interface OutgoingFile {
  /** As `uriOf` gives it. */
  uri: string;
  name: string;
  mimeType: string;
}
