import { randomUUID } from 'node:crypto';
import { copyFileSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { PhonePlatform } from '../../phone';
import type { Disk } from '../disk';
import { type Foreign, Opaque } from '../realm';
import type { ShowAbove, System } from '../system';
import type { Parts } from './expoModules';
import { uriOf } from './fileSystem';
import { GRANTED } from './permissions';
import type { createPictures } from './pictures';

const FETCHING_MS = 1000;

const TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.mp4': 'video/mp4',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain',
  '.md': 'text/markdown',
};

/** Modules that pass the person's files to the app or get files from it: pickers, sharing and albums. */
export function handovers(
  platform: PhonePlatform,
  system: System,
  disk: Disk,
  { sizeOf, asJpeg }: Pick<ReturnType<typeof createPictures>, 'sizeOf' | 'asJpeg'>,
  showAbove: ShowAbove,
): Record<string, Parts> {
  /** The app gets a copy, and never the original. */
  function copy(file: string, folder: string) {
    mkdirSync(join(disk.cache, folder), { recursive: true });
    const path = join(disk.cache, folder, `${randomUUID()}${extname(file)}`);
    copyFileSync(file, path);
    const { size, mtimeMs } = statSync(file);
    const type = TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream';
    return { path, uri: uriOf(path), name: basename(file), size, mtimeMs, type };
  }

  const picking = <T>(pickers: System['photoPickers'], take: (files: string[]) => T) =>
    showAbove<T | { canceled: true; assets: null }>((answer) =>
      pickers.push({
        choose: (...files) => answer(take(files)),
        cancel: () => answer({ canceled: true, assets: null }),
      }),
    );

  class Asset extends Opaque {
    static create(uri: string) {
      const file = fileURLToPath(uri);
      if (platform === 'ios' && /\.(webm|avi|mkv)$/i.test(file)) {
        throw new Error('The operation couldn’t be completed. (PHPhotosErrorDomain error 3302.)');
      }
      copyFileSync(file, join(disk.photos, basename(file)));
      return new Asset();
    }
  }

  return {
    ExpoDocumentPicker: {
      getDocumentAsync: () =>
        picking(system.documentPickers, (files) => ({
          canceled: false,
          assets: files.map((file) => {
            const { uri, name, size, type, mtimeMs } = copy(file, 'DocumentPicker');
            return { uri, name, size, mimeType: type, lastModified: Math.floor(mtimeMs) };
          }),
        })),
    },
    ExponentImagePicker: {
      launchImageLibraryAsync: ({ quality }: Foreign) =>
        picking(system.photoPickers, async (files) => ({
          canceled: false,
          assets: await Promise.all(
            files.map(async (file) => {
              // The picker has already closed. A phone may still have to fetch the photo from a cloud.
              await pause(FETCHING_MS);
              const { uri, path, name, size, type } = copy(file, 'ImagePicker');
              const isVideo = type.startsWith('video/');
              // With a `quality` below 1, Android compresses every picture except a PNG, even an animated
              // GIF. An iPhone compresses only photos, which this phone passes on as they are.
              if (platform === 'android' && quality < 1 && !isVideo && type !== 'image/png') {
                writeFileSync(path, await asJpeg(readFileSync(path), quality));
              }
              const { width, height } = isVideo
                ? { width: 0, height: 0 }
                : await sizeOf(readFileSync(path));
              return {
                uri,
                width,
                height,
                type: isVideo ? 'video' : 'image',
                fileName: name,
                fileSize: size,
                mimeType: type,
              };
            }),
          ),
        })),
    },
    ExpoSharing: {
      shareAsync: (uri: string) =>
        showAbove<void>((close) => system.shareSheets.push({ file: fileURLToPath(uri), close })),
    },
    ExpoMediaLibraryNext: {
      Asset,
      requestPermissionsAsync: () => GRANTED,
    },
  };
}
