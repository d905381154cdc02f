import { withoutTrailingSeparators } from '@/model/text/fileName';

/** Under this path, a machine lists its file-system roots, such as its drives. */
export const FILE_SYSTEM_ROOTS_PATH = '__roots__';

/**
 * Returns a typed path in the machine's spelling. With another spelling, the folder could become a second
 * project. Chinese keyboards may enter "～" and "／" for "~" and "/". These characters are replaced only in a
 * path that begins with one of them, because elsewhere they can be part of a name.
 */
export function readTypedPath(typed: string): string {
  const path = typed.trim();
  return withoutRedundantParts(
    /^[～／]/.test(path)
      ? path.replace(/[～／]/g, (character) => character.normalize('NFKC'))
      : path,
  );
}

/** Matches a Windows path, in which both slashes are separators. Elsewhere a backslash can be part of a name. */
const ON_WINDOWS = /^(?:[a-z]:|~?\\|\/\/)/i;
/** The two separators at the beginning of "\\server\folder". Elsewhere, two separators count as one. */
const START_OF_NETWORK_PATH = /^(?:\\\\|\/\/)(?![\\/])/;

/** "/x//big" and "/x/./big" become "/x/big". */
function withoutRedundantParts(path: string): string {
  const start = START_OF_NETWORK_PATH.exec(path)?.[0] ?? '';
  const separators = ON_WINDOWS.test(path)
    ? /([\\/])(?:\.?[\\/])*(?:\.$)?/g
    : /(\/)(?:\.?\/)*(?:\.$)?/g;
  return start + path.slice(start.length).replace(separators, '$1');
}

/** "/x/docs/../big" becomes "/x/big". */
export function withoutStepsUp(path: string): string {
  const step = ON_WINDOWS.test(path)
    ? /([\\/])[^\\/]+[\\/]\.\.(?:[\\/]|$)/
    : /(\/)[^/]+\/\.\.(?:\/|$)/;
  const shorter = path.replace(step, '$1');
  return shorter === path ? path : withoutStepsUp(shorter);
}

const BEGINS_WITH_DRIVE = /^[a-z]:/i;
const ONLY_DRIVE = /^[a-z]:$/i;

const isSeparator = (path: string) => path === '/' || path === '\\';

function tidy(path: string): string {
  const trimmed = path.trim();
  return isSeparator(trimmed) ? trimmed : withoutTrailingSeparators(trimmed);
}

/**
 * Prepares two paths for a comparison. On a Windows drive, upper and lower case count as the same, and so
 * do both slashes.
 */
function comparable(a: string, b: string): [a: string, b: string, separator: string] {
  if (!BEGINS_WITH_DRIVE.test(a) && !BEGINS_WITH_DRIVE.test(b)) return [a, b, '/'];
  const fold = (path: string) => path.replaceAll('/', '\\').toLowerCase();
  return [fold(a), fold(b), '\\'];
}

function equalPath(a: string, b: string): boolean {
  const [first, second] = comparable(a, b);
  return first === second;
}

function isPathWithinOrEqual(path: string, root: string): boolean {
  const [inner, outer, separator] = comparable(
    withoutTrailingSeparators(path),
    withoutTrailingSeparators(root),
  );
  return inner === outer || inner.startsWith(outer + separator);
}

/** The index at which the last name of a path begins. It is 0 if the path has no separator. */
export const lastNameStart = (path: string): number =>
  Math.max(path.lastIndexOf('/'), ON_WINDOWS.test(path) ? path.lastIndexOf('\\') : -1) + 1;

/** An empty `root` sets no limit. */
export function canGoUpWithinRoot(path: string, root: string): boolean {
  const [here, bound] = [tidy(path), tidy(root)];
  if (isSeparator(here) || (bound && equalPath(here, bound))) return false;
  return ONLY_DRIVE.test(here) || lastNameStart(here) > 0;
}

/** The parent of a drive is the list of roots. An empty `root` sets no limit. */
export function getParentDirectoryPathWithinRoot(path: string, root: string): string {
  const [here, bound] = [tidy(path), tidy(root)];
  if (here === FILE_SYSTEM_ROOTS_PATH) return here;
  if (bound && equalPath(here, bound)) return bound;
  if (ONLY_DRIVE.test(here)) return FILE_SYSTEM_ROOTS_PATH;
  const cut = lastNameStart(here) - 1;
  const separator = here[cut] ?? '/';
  if (cut <= 0) return separator;
  const before = here.slice(0, cut);
  const parent = ONLY_DRIVE.test(before) ? before + separator : before;
  return bound && !isPathWithinOrEqual(parent, bound) ? bound : parent;
}

export const canGoUp = (path: string): boolean => canGoUpWithinRoot(path, '');

export const getParentDirectoryPath = (path: string): string =>
  getParentDirectoryPathWithinRoot(path, '');
