import { trimEndOf } from '@/model/text/trimEndOf';

// These functions are for the paths of files, not for links: "#" and "?" can be part of a name, as in
// "C#/draft #2.png".

/** The part after the last dot, in lower case. */
export function getExt(name: string): string {
  const dot = name.lastIndexOf('.');
  return dot < 0 ? '' : name.slice(dot + 1).toLowerCase();
}

/** The part after the last "/" or "\". */
export const lastSegment = (path: string): string =>
  path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);

export const withoutTrailingSeparators = (path: string): string => trimEndOf(path, '/\\');

/** The last name in a path: "src" for "/repo/src/". Returns a root such as "/" as it is. */
export const fileNameOf = (path: string): string =>
  path.split(/[/\\]/).findLast((segment) => segment) ?? path;
