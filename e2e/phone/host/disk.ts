import { mkdirSync } from 'node:fs';
import { join } from 'node:path';

export type Disk = ReturnType<typeof diskIn>;

/** The folders of one phone. They stay when the app ends. */
export function diskIn(folder: string) {
  const disk = {
    databases: join(folder, 'databases'),
    cache: join(folder, 'cache'),
    documents: join(folder, 'documents'),
    /** The files that the person has saved, which other apps can read. */
    downloads: join(folder, 'downloads'),
    photos: join(folder, 'photos'),
  };
  for (const path of Object.values(disk)) mkdirSync(path, { recursive: true });
  return { ...disk, keychain: join(folder, 'keychain.json'), isFull: false };
}
