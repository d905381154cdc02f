import { singleFlight } from '@/model/async/singleFlight';
import { isDirectoryReadError } from '@/model/machine/isDirectoryReadError';
import type { Attachment } from '@/model/message/attachment';
import {
  type AttachmentPreviewResult,
  previewOf,
  readFilePreview,
  readFolderPreview,
} from '@/sync/previews/filePreview';
import {
  type ImageAttachment,
  isSvg,
  previewKey,
  readImagePreview,
} from '@/sync/previews/imagePreview';
import {
  cacheNativeLocalImagePreview,
  clearNativeImagePreviewCache,
} from '@/sync/previews/imagePreviewCache';
import { recentCache } from '@/sync/previews/recentCache';

export interface AttachmentPreviewOptions {
  /** Reads the file again, even if a preview is cached. */
  refresh?: boolean;
  /** When this function returns false, the refresh of a picture ends. Other files are read to the end. */
  isWanted?(): boolean;
  rootPath?: string;
}

type MachineId = string | null | undefined;

const CAPACITY = 64;
const MAX_AGE_MS = 30 * 60 * 1000;

/** The previews in memory, and the functions that load them. */
function createPreviewMemory() {
  /** The URIs of thumbnails. */
  const images = recentCache<string>(CAPACITY, MAX_AGE_MS);
  /** The results for files of all types, and also failures. */
  const previews = recentCache<AttachmentPreviewResult>(CAPACITY, MAX_AGE_MS);

  const loadImage = singleFlight(async (machineId: string, image: ImageAttachment) => {
    const key = previewKey(machineId, image);
    const known = images.get(key);
    if (known) return previewOf({ data: known });
    const result = await readImagePreview(machineId, image);
    if (result.data) images.set(key, result.data);
    return result;
  }, previewKey);

  async function read(
    machineId: string,
    attachment: Attachment,
    options: AttachmentPreviewOptions,
  ): Promise<AttachmentPreviewResult> {
    const file = { machineId, path: attachment.path, rootPath: options.rootPath };
    if (attachment.kind === 'folder') return readFolderPreview(file);
    const readImage = options.refresh ? readImagePreview : loadImage;
    const result =
      attachment.kind === 'image'
        ? await readImage(machineId, attachment, options)
        : await readFilePreview(file, attachment);
    return isDirectoryReadError(result.error) ? readFolderPreview(file) : result;
  }

  async function load(
    machineId: string,
    attachment: Attachment,
    options: AttachmentPreviewOptions,
  ) {
    const result = await read(machineId, attachment, options);
    // What was shown before is more useful than the failure of a refresh that has ended early.
    if (!result.error || options.isWanted?.() !== false) {
      previews.set(previewKey(machineId, attachment), result);
    }
    return result;
  }

  return { images, previews, loadImage, load, loadShared: singleFlight(load, previewKey) };
}

/**
 * To clear the memory, assign a new one. Loads that are still running write into the old memory, which nobody
 * reads any more.
 */
let memory = createPreviewMemory();

/** The preview that a picture's attachment contains. */
const ownPreview = ({ kind, previewData }: Attachment) =>
  kind === 'image' && previewData ? previewOf({ data: previewData }) : undefined;

/** Turns a file on a machine into something that a screen can show. Never throws: see `error` in the result. */
export async function loadAttachmentPreview(
  machineId: MachineId,
  attachment: Attachment,
  options: AttachmentPreviewOptions = {},
): Promise<AttachmentPreviewResult> {
  const known = options.refresh
    ? ownPreview(attachment)
    : getCachedFilePreview(machineId, attachment);
  if (known) return known;
  if (!machineId) return previewOf({ error: 'Machine is offline' });
  // Each refresh of a picture is a load of its own, because it ends when its screen closes.
  const isOwnLoad = options.refresh && attachment.kind === 'image';
  const load = isOwnLoad ? memory.load : memory.loadShared;
  return load(machineId, attachment, options);
}

export function getCachedFilePreview(
  machineId: MachineId,
  attachment: Attachment,
): AttachmentPreviewResult | undefined {
  const own = ownPreview(attachment);
  return own || !machineId ? own : memory.previews.get(previewKey(machineId, attachment));
}

/** The preview that the attachment itself contains, or else the thumbnail if it is in memory. */
export function getCachedAttachmentPreview(
  machineId: MachineId,
  image: ImageAttachment,
): string | undefined {
  if (image.previewData) return image.previewData;
  return machineId ? memory.images.get(previewKey(machineId, image)) : undefined;
}

/** The URI of the picture's thumbnail, or null if it can't be loaded. */
export async function ensureImageAttachmentPreview(
  machineId: MachineId,
  image: ImageAttachment,
): Promise<string | null> {
  if (image.previewData) return image.previewData;
  return machineId ? (await memory.loadImage(machineId, image)).data : null;
}

export function cacheImageAttachmentPreview(
  machineId: MachineId,
  image: ImageAttachment,
  data: string | null | undefined,
): void {
  if (!machineId || !data) return;
  const key = previewKey(machineId, image);
  memory.images.set(key, data);
  memory.previews.set(key, previewOf({ data }));
}

/**
 * Returns the thumbnail of a picture that is being uploaded, or the picture itself if no thumbnail can be
 * made. Until the upload is complete, the picture's path on the machine is not final, and two uploads may
 * have the same one. So the thumbnail is stored under the id of the transfer. When the path is known, pass
 * the thumbnail to `cacheImageAttachmentPreview`.
 */
export async function cacheLocalImageAttachmentPreview(
  machineId: MachineId,
  image: ImageAttachment,
  localUri: string | null | undefined,
  transferId: string,
): Promise<string | null> {
  if (!machineId || !localUri) return null;
  const cacheKey = `${previewKey(machineId, image)}:${transferId}`;
  return cacheNativeLocalImagePreview(cacheKey, localUri, isSvg(image)).catch(() => localUri);
}

export async function clearAllAttachmentPreviewCaches(): Promise<void> {
  memory = createPreviewMemory();
  await clearNativeImagePreviewCache();
}
