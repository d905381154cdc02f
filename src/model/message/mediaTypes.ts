import { getExt } from '@/model/text/fileName';

// Tells pictures, audio, folders and other files apart by name and media type.

export const ATTACHMENT_KINDS = ['image', 'file', 'folder'] as const;
export type AttachmentKind = (typeof ATTACHMENT_KINDS)[number];

/** What is known about a file before it becomes an attachment. */
interface FileDescription {
  name: string;
  mimeType: string;
}

const MIME_TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  svg: 'image/svg+xml',
  heic: 'image/heic',
  heif: 'image/heif',
  md: 'text/markdown',
  json: 'application/json',
  pdf: 'application/pdf',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  oga: 'audio/ogg',
  flac: 'audio/flac',
  opus: 'audio/opus',
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  avi: 'video/x-msvideo',
};

const FOLDER_MIME_TYPES = new Set(['inode/directory', 'application/x-directory']);
const IMAGE_EXTENSIONS = new Set(['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'ico', 'svg']);
const HEIC_MIME_TYPE = /^image\/hei[cf](?:-sequence)?$/;

export function inferMimeTypeFromName(name: string): string {
  const extension = getExt(name);
  return (
    (Object.hasOwn(MIME_TYPES, extension) && MIME_TYPES[extension]) || 'application/octet-stream'
  );
}

export function inferAttachmentKind(name: string, mimeType: string): AttachmentKind {
  const type = bareMimeType(mimeType);
  if (FOLDER_MIME_TYPES.has(type)) return 'folder';
  if (isHeicFile({ name, mimeType })) return 'file';
  return type.startsWith('image/') || IMAGE_EXTENSIONS.has(getExt(name)) ? 'image' : 'file';
}

export function isHeicFile({ name, mimeType }: FileDescription): boolean {
  return HEIC_MIME_TYPE.test(bareMimeType(mimeType)) || /\.hei[cf]$/i.test(name);
}

/** Whether a picture can be shown inside the message. Most browsers cannot show HEIC pictures. */
export function isInlineImage(file: FileDescription): boolean {
  return file.mimeType.toLowerCase().startsWith('image/') && !isHeicFile(file);
}

export function uploadMediaKind(file: FileDescription): 'image' | 'audio' | 'file' {
  if (isHeicFile(file)) return 'file';
  const type = bareMimeType(file.mimeType);
  if (type.startsWith('image/')) return 'image';
  return type.startsWith('audio/') ? 'audio' : 'file';
}

/** For example "audio/mpeg" for "Audio/MPEG; codecs=mp3". */
export function bareMimeType(mimeType: string): string {
  return (mimeType.split(';')[0] ?? '').trim().toLowerCase();
}
