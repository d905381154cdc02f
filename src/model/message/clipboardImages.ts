import { getPathExt } from '@/model/message/localResource';
import { inferMimeTypeFromName, isHeicFile } from '@/model/message/mediaTypes';

/**
 * The images that a person pastes in a browser. They are all named "image.png", so they get new names. Only
 * a HEIC photo keeps its name.
 */
export function extractClipboardImageFiles(
  clipboard: Pick<DataTransfer, 'items'> | null | undefined,
  now = Date.now(),
  randomSegment = randomNameSegment,
): File[] {
  return Array.from(clipboard?.items ?? [])
    .filter((item) => item.kind === 'file' && item.type.startsWith('image/'))
    .flatMap((item, index) => {
      const file = item.getAsFile();
      if (!file) return [];
      const type = file.type || item.type;
      if (file.name && isHeicFile({ name: file.name, mimeType: type })) return [file];
      const extension = getPathExt(file.name) || extensionOfType(type);
      const name = `pasted_image_${now}_${randomSegment()}_${index + 1}.${extension}`;
      return [new File([file], name, { type: file.type || inferMimeTypeFromName(name) })];
    });
}

function extensionOfType(mimeType: string): string {
  const subtype = /^image\/([a-z0-9.+-]+)/i.exec(mimeType)?.[1]?.toLowerCase();
  if (subtype === 'jpeg') return 'jpg';
  return subtype?.replace(/\+xml$/, '') || 'png';
}

function randomNameSegment(): string {
  const uuid = globalThis.crypto?.randomUUID?.();
  return (uuid ?? Math.random().toString(36).slice(2).padEnd(8, '0')).slice(0, 8);
}
