export interface FsEntry {
  name: string;
  /** Absolute. */
  path: string;
  isDir: boolean;
  /** Bytes of a file. */
  size?: number;
  /** ISO 8601. */
  modifiedAt?: string;
}

/** A machine's answer to "fs.ls". */
export interface FsDirectoryListing {
  /** The folder's absolute path, even if the request named the folder differently, as in "~". */
  path: string;
  entries: FsEntry[];
}
