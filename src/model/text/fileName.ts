import { trimEndOf } from '@/model/text/trimEndOf';

// For the paths of files. Here "#" and "?" are part of a name, as in "C#/draft #2.png". In a link they are
// not.

/** The part after the last dot, in lower case. */
export function getExt(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase();
}

/** The part after the last "/" or "\". */
export const lastSegment = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);

export const withoutTrailingSeparators = (path: string): string => trimEndOf(path, '/\\');

/**
 * The last name in a path, even if a separator follows after it. For a root such as "/", the path itself.
 */
export const fileNameOf = (path: string): string =>
  path.split(/[/\\]/).findLast((segment) => segment) ?? path;
