import { trimEndOf } from '@/model/text/trimEndOf';

// For the paths of files. Unlike in a link, "#" and "?" are just letters: "C#/draft #2.png".

/** The part after the last dot, in lower case. */
export function getExt(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase();
}

/** The part after the last "/" or "\". */
export const lastSegment = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);

export const withoutTrailingSeparators = (path: string): string => trimEndOf(path, '/\\');

/** The last part of a path, also when a separator follows it. For a root such as "/", the path itself. */
export const fileNameOf = (path: string): string =>
  path.split(/[/\\]/).findLast((segment) => segment) ?? path;
