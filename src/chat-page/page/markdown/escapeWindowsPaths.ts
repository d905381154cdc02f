import { maskMarkup } from '@/model/text/maskMarkup';

/**
 * Matches "C:\app\.git" and "\\server\docs\.git", but not "C:\\app", whose backslashes are escaped already, nor the
 * price "A:\$5". Also matches each link target in angle brackets, because such a path may contain blanks.
 */
const WINDOWS_PATH = (() => {
  const target = String.raw`(?<=\]\(<)[^<>\n]*[^<>\\\n](?=>\))`;
  const drive = String.raw`(?<![a-z\d])[a-z]:(?=\\[._]?[\p{L}\p{N}])`;
  const server = String.raw`(?<![\w\\:])\\(?=\\[\w.-]+\\[^\s\\])`;
  return new RegExp(String.raw`${target}|(?:${drive}|${server})(?:\\[^\s\\*]+)+`, 'giu');
})();

/**
 * Escapes the Windows paths in a markdown text, so that they are read as they were written. The "\." of "C:\app\.git"
 * would be read as an escaped dot, and the name in "C:\app\__tests__" would become bold.
 */
export function escapeWindowsPaths(markdown: string): string {
  if (!markdown.includes('\\')) return markdown;
  const { masked, restore } = maskMarkup(markdown, ['code', 'urls']);
  return restore(masked.replace(WINDOWS_PATH, (path) => path.replace(/[\\_]/g, '\\$&')));
}
