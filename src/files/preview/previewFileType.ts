import { byExtension, isImageFile } from '@/files/transfer/fileNames';
import { getExt, lastSegment } from '@/model/text/fileName';

export type PreviewFileType =
  'image' | 'svg' | 'html' | 'markdown' | 'pdf' | 'audio' | 'video' | 'csv' | 'code' | 'unknown';

const TYPE_BY_EXTENSION = byExtension<PreviewFileType>({
  svg: 'svg',
  html: 'html htm',
  markdown: 'md mdx',
  pdf: 'pdf',
  audio: 'mp3 m4a aac wav ogg oga flac opus',
  video: 'mp4 mov webm m4v avi',
  csv: 'csv',
});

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

const knownLanguage = (name: string) =>
  PREVIEW_LANGUAGE_BY_FILENAME.get(lastSegment(name).toLowerCase()) ??
  PREVIEW_LANGUAGE_BY_EXTENSION.get(getExt(name));

/** By a file's name or path. */
export function getPreviewFileType(name: string): PreviewFileType {
  if (isImageFile(name)) return 'image';
  return TYPE_BY_EXTENSION.get(getExt(name)) ?? (knownLanguage(name) ? 'code' : 'unknown');
}

export const getPreviewLanguage = (name: string): string => knownLanguage(name) ?? 'plaintext';

const DRAWN: ReadonlySet<PreviewFileType> = new Set(['image', 'pdf', 'audio', 'video']);

/** Drawn or played from the file's bytes; the others are shown as their text. */
export const isDrawnFromBytes = (type: PreviewFileType): boolean => DRAWN.has(type);
