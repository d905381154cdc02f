/// <reference path="../../../../node_modules/expo-sqlite/web/wa-sqlite/types/index.d.ts" />

/** SQLite as WebAssembly, in the build that comes with expo-sqlite. */
declare module 'wa-sqlite/wa-sqlite' {
  const createModule: (options: { locateFile(): string }) => Promise<object>;
  export default createModule;
}

declare module 'wa-sqlite/wa-sqlite.wasm' {
  const url: string;
  export default url;
}

declare module 'wa-sqlite/sqlite-api' {
  export const SQLITE_ROW: number;
  export function Factory(module: object): SQLiteAPI;
}

declare module 'wa-sqlite/MemoryVFS' {
  export const MemoryVFS: { create(name: string, module: object): Promise<SQLiteVFS> };
}

declare module 'wa-sqlite/AccessHandlePoolVFS' {
  /** Stores databases in a pool of files, and opens all of these at once. */
  export interface AccessHandlePoolVFS extends SQLiteVFS {
    isReady(): Promise<boolean>;
    jDelete(path: string, syncDirectory: number): number;
  }
  export const AccessHandlePoolVFS: new (folder: string, module: object) => AccessHandlePoolVFS;
}
