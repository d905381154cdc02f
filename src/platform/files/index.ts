import { base64ToBytes } from '@/model/text/base64';
import { inertSvg } from './inertSvg';
import type { CachedFile, CacheFolder } from './types';

interface HeldFile {
  blob: Blob;
  modifiedAt: number;
  uri?: string;
  imageUri?: string;
}

const MODIFIED_AT = 'x-modified-at';

const describe = (name: string, { blob, modifiedAt }: HeldFile): CachedFile => ({
  name,
  size: blob.size,
  modifiedAt,
});

const folders = new Map<string, CacheFolder>();

/** The files are blobs. Where the browser grants a cache storage, they outlive the page in it. */
export function cacheFolder(folderName: string): CacheFolder {
  const folder = folders.get(folderName) ?? createFolder(folderName);
  folders.set(folderName, folder);
  return folder;
}

function createFolder(folderName: string): CacheFolder {
  const uri = `/${folderName}/`;
  const files = new Map<string, HeldFile>();
  let opening: Promise<Cache | null> | undefined;
  const open = () => {
    opening ??= restore().catch(() => null);
    return opening;
  };

  async function restore(): Promise<Cache> {
    const storage = await caches.open(folderName);
    for (const request of await storage.keys()) {
      const kept = await storage.match(request);
      if (!kept) continue;
      const name = decodeURIComponent(request.url.slice(request.url.lastIndexOf('/') + 1));
      const modifiedAt = Number(kept.headers.get(MODIFIED_AT));
      files.set(name, { blob: await kept.blob(), modifiedAt });
    }
    return storage;
  }

  function forget(name: string): void {
    const file = files.get(name);
    for (const address of [file?.uri, file?.imageUri]) if (address) URL.revokeObjectURL(address);
    files.delete(name);
  }

  async function put(name: string, parts: () => BlobPart[]): Promise<void> {
    const storage = await open();
    const file = { blob: new Blob(parts()), modifiedAt: Date.now() };
    forget(name);
    files.set(name, file);
    const headers = { [MODIFIED_AT]: String(file.modifiedAt) };
    // With the storage full the file still serves as long as the page lives.
    await storage
      ?.put(uri + encodeURIComponent(name), new Response(file.blob, { headers }))
      .catch(() => {});
  }

  async function held(name: string): Promise<HeldFile> {
    await open();
    const file = files.get(name);
    if (!file) throw new Error(`No file ${name} in ${folderName}`);
    return file;
  }

  async function remove(name: string): Promise<void> {
    const storage = await open();
    forget(name);
    await storage?.delete(uri + encodeURIComponent(name));
  }

  return {
    uri,
    async list() {
      await open();
      return [...files].map(([name, file]) => describe(name, file));
    },
    async find(name) {
      await open();
      const file = files.get(name);
      return file ? describe(name, file) : null;
    },
    write: (name, content) => put(name, () => [content]),
    appendBase64: (name, data) =>
      put(name, () => [files.get(name)?.blob ?? '', base64ToBytes(data)]),
    async uriOf(name) {
      const file = await held(name);
      file.uri ??= URL.createObjectURL(new Blob([file.blob], { type: 'application/octet-stream' }));
      return file.uri;
    },
    async imageUriOf(name) {
      const file = await held(name);
      // Browsers know every other kind of picture by its first bytes.
      const picture = name.endsWith('.svg')
        ? inertSvg(await file.blob.text())
        : new Blob([file.blob], { type: 'image/jpeg' });
      file.imageUri ??= URL.createObjectURL(picture);
      return file.imageUri;
    },
    remove,
    async clear() {
      await open();
      await Promise.allSettled([...files.keys()].map(remove));
    },
  };
}

/** A file of this device: one of the cache, or one that a picker gave. */
export async function readFileBytes(uri: string): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await (await fetch(uri)).arrayBuffer());
}

/** In bytes. A blob is only a handle, so the file stays out of the page's memory. */
export async function readFileSize(uri: string): Promise<number> {
  return (await (await fetch(uri)).blob()).size;
}
