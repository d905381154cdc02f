import { inferAttachmentKind, inferMimeTypeFromName } from '@/model/message/mediaTypes';
import { getExt, lastSegment } from '@/model/text/fileName';

// Decides by a file's name how the file is shown and saved. The extensions of pictures, and the media
// types of attachments, come from `model/message/mediaTypes.ts`. For an attachment in a room, the message
// states how it is shown.

export type PreviewFileType =
  'image' | 'svg' | 'html' | 'markdown' | 'pdf' | 'audio' | 'video' | 'csv' | 'code' | 'unknown';

/**
 * Turns `{ type: 'ext1 ext2' }` into a map by extension. This is no plain object, because in an object the
 * extension "constructor" would be found too.
 */
const byExtension = <Value extends string>(table: { [Key in Value]?: string }) =>
  new Map(
    (Object.entries(table) as [Value, string][]).flatMap(([value, extensions]) =>
      extensions.split(' ').map((extension) => [extension, value] as const),
    ),
  );

/** How files are shown, except for pictures and code. */
const TYPE_BY_EXTENSION = byExtension<PreviewFileType>({
  svg: 'svg',
  html: 'html htm',
  markdown: 'md mdx',
  pdf: 'pdf',
  audio: 'mp3 m4a aac wav ogg oga flac opus',
  video: 'mp4 mov webm m4v avi',
  csv: 'csv',
});

/** Files that are shown as code, with their language. */
export const PREVIEW_LANGUAGE_BY_EXTENSION: ReadonlyMap<string, string> = byExtension({
  typescript: 'ts mts',
  tsx: 'tsx',
  javascript: 'js mjs cjs',
  jsx: 'jsx',
  python: 'py',
  ruby: 'rb',
  go: 'go',
  rust: 'rs',
  java: 'java',
  kotlin: 'kt',
  swift: 'swift',
  c: 'c h',
  cpp: 'cpp cc cxx hpp',
  csharp: 'cs',
  php: 'php',
  css: 'css',
  scss: 'scss',
  less: 'less',
  json: 'json',
  jsonc: 'jsonc',
  yaml: 'yaml yml',
  toml: 'toml',
  xml: 'xml vue svelte',
  bash: 'sh bash zsh',
  shellscript: 'fish',
  sql: 'sql',
  graphql: 'graphql gql',
  solidity: 'sol',
  plaintext: 'txt log env gitignore',
  ini: 'ini conf cfg',
  r: 'r',
  lua: 'lua',
  perl: 'pl perl',
  dart: 'dart',
});

export const PREVIEW_LANGUAGE_BY_FILENAME: ReadonlyMap<string, string> = new Map([
  ['dockerfile', 'dockerfile'],
  ['makefile', 'makefile'],
  ['.gitignore', 'plaintext'],
  ['.env', 'plaintext'],
]);

export const getPreviewFileExt = getExt;

function typeOfExtension(name: string): PreviewFileType {
  const type = TYPE_BY_EXTENSION.get(getExt(name));
  if (type) return type;
  if (inferAttachmentKind(name, '') === 'image') return 'image';
  return PREVIEW_LANGUAGE_BY_EXTENSION.has(getExt(name)) ? 'code' : 'unknown';
}

const languageOfFilename = (name: string) =>
  PREVIEW_LANGUAGE_BY_FILENAME.get(lastSegment(name).toLowerCase());

export function getPreviewFileType(name: string): PreviewFileType {
  const type = typeOfExtension(name);
  return type === 'unknown' && languageOfFilename(name) ? 'code' : type;
}

export const getPreviewLanguage = (name: string): string =>
  languageOfFilename(name) ?? PREVIEW_LANGUAGE_BY_EXTENSION.get(getExt(name)) ?? 'plaintext';

/** Whether the file is a picture made of pixels. An SVG is not. */
export const isImageFile = (name: string): boolean => typeOfExtension(name) === 'image';

const DRAWN: ReadonlySet<PreviewFileType> = new Set(['image', 'pdf', 'audio', 'video']);

/** Whether a file of this type is drawn or played from its bytes. All other files are shown as text. */
export const isDrawnFromBytes = (type: PreviewFileType): boolean => DRAWN.has(type);

const OPENED_ON_PHONE: ReadonlySet<PreviewFileType> = new Set([
  'image',
  'svg',
  'html',
  'markdown',
  'code',
]);
/**
 * Exceptions from `OPENED_ON_PHONE`, by extension: code that is downloaded, and files that are opened
 * although their extension belongs to no known language.
 */
const DOWNLOADED_CODE = new Set(['cc', 'cxx', 'gql', 'pl']);
const OPENED_WITHOUT_LANGUAGE = new Set(['dockerfile', 'makefile']);

/**
 * Whether a press on the file in the phone's panel opens it. Other files are downloaded. The desktop
 * opens every file, and offers the download beside it.
 */
export function isPreviewable(name: string): boolean {
  const extension = getExt(name);
  if (OPENED_WITHOUT_LANGUAGE.has(extension)) return true;
  return OPENED_ON_PHONE.has(typeOfExtension(name)) && !DOWNLOADED_CODE.has(extension);
}

export const UNKNOWN_MIME_TYPE = 'application/octet-stream';

const OFFICE = 'application/vnd.openxmlformats-officedocument';

/** Media types for saving and uploading, where `inferMimeTypeFromName` has none. */
const SAVED_TYPES = byExtension<string>({
  'application/vnd.ms-powerpoint': 'ppt',
  [`${OFFICE}.presentationml.presentation`]: 'pptx',
  'application/msword': 'doc',
  [`${OFFICE}.wordprocessingml.document`]: 'docx',
  'application/vnd.ms-excel': 'xls',
  [`${OFFICE}.spreadsheetml.sheet`]: 'xlsx',
  'application/zip': 'zip',
  'text/plain': 'txt log sh yaml yml toml ts tsx js jsx sol',
});

/** Only an attachment has the media type of bitmaps. Elsewhere a bitmap is recognised by its bytes. */
const mimeTypeOf = (name: string) =>
  getExt(name) === 'bmp' ? UNKNOWN_MIME_TYPE : inferMimeTypeFromName(name);

/** The type under which a file is saved or uploaded. For an audio file, `UNKNOWN_MIME_TYPE`. */
export function guessMimeType(name: string): string {
  if (typeOfExtension(name) === 'audio') return UNKNOWN_MIME_TYPE;
  return SAVED_TYPES.get(getExt(name)) ?? mimeTypeOf(name);
}

/** The type under which a file is drawn or played. */
export function getMimeType(name: string): string {
  const type = typeOfExtension(name);
  return type === 'svg' || isDrawnFromBytes(type) ? mimeTypeOf(name) : UNKNOWN_MIME_TYPE;
}

/** The extensions of files that a phone's photo library accepts. */
const MEDIA_EXTENSIONS = 'png jpg gif webp heic heif mp4 mov webm avi'.split(' ');

/** The extension for a photo or video that has no name. */
export const extensionOfMedia = (mimeType: string): string | undefined =>
  MEDIA_EXTENSIONS.find((extension) => guessMimeType(`.${extension}`) === mimeType);
