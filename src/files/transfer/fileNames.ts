import { getExt } from '@/model/text/fileName';

/** Turns `{ value: 'key key' }` round. A map, as a file may be named "x.constructor". */
export const byExtension = <Value extends string>(table: { [Key in Value]?: string }) =>
  new Map(
    (Object.entries(table) as [Value, string][]).flatMap(([value, extensions]) =>
      extensions.split(' ').map((extension) => [extension, value] as const),
    ),
  );

const OFFICE = 'application/vnd.openxmlformats-officedocument';

const MIME_TYPES = byExtension<string>({
  'image/png': 'png',
  'image/jpeg': 'jpg jpeg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/heic': 'heic',
  'image/heif': 'heif',
  'image/svg+xml': 'svg',
  'video/mp4': 'mp4 m4v',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
  'video/x-msvideo': 'avi',
  'application/pdf': 'pdf',
  'application/vnd.ms-powerpoint': 'ppt',
  [`${OFFICE}.presentationml.presentation`]: 'pptx',
  'application/msword': 'doc',
  [`${OFFICE}.wordprocessingml.document`]: 'docx',
  'application/vnd.ms-excel': 'xls',
  [`${OFFICE}.spreadsheetml.sheet`]: 'xlsx',
  'application/zip': 'zip',
  'application/json': 'json',
  'text/markdown': 'md',
  'text/plain': 'txt log sh yaml yml toml ts tsx js jsx sol',
});

/** The type under which a file is saved or uploaded. */
export const guessMimeType = (name: string): string =>
  MIME_TYPES.get(getExt(name)) ?? 'application/octet-stream';

/** Gives a name without an extension that of its type, where one is known. */
export function withExtension(name: string, mimeType: string): string {
  const [extension] = [...MIME_TYPES].find(([, type]) => type === mimeType) ?? [];
  return extension && !name.includes('.') ? `${name}.${extension}` : name;
}

const IMAGES = new Set('png jpg jpeg gif webp bmp ico'.split(' '));

const TEXTS = new Set(
  `ts tsx js jsx mjs cjs mts py rb go rs java kt swift c cpp h hpp cs php html htm css scss less
  json jsonc yaml yml toml xml svg md mdx sh bash zsh fish sql graphql dockerfile makefile sol vue
  svelte txt log env gitignore ini conf cfg r lua perl dart`.split(/\s+/),
);

/** A picture made of pixels, so no SVG. */
export const isImageFile = (name: string): boolean => IMAGES.has(getExt(name));

/** Whether the file panel opens a file of this name. */
export const isPreviewable = (name: string): boolean =>
  isImageFile(name) || TEXTS.has(getExt(name));

export const sanitizeTestIdPart = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'file';

export const shouldShowFileRowActions = (row: {
  web: boolean;
  hovered: boolean;
  focusWithin: boolean;
}): boolean => !row.web || row.hovered || row.focusWithin;
