import { INLINE_MARKUP, maskMarkup } from '@/model/text/maskMarkup';

/** Matches Windows paths. Also matches tags with attributes, and captures them, because they need no escapes. */
const PATH_OR_TAG = (() => {
  const tag = String.raw`(<[a-z!][^\s<>\\]*\s[^<>]*>)`;
  // The "<C:\my app\.env>" of a link. Only there, a path may contain blanks.
  const target = String.raw`(?<=\]\()<[^<>\n]+(?<!\\)>`;
  // The "C:\" of "C:\app". In "C:\\app" and in the price "A:\$5", the first backslash is an escape.
  const drive = String.raw`(?<![a-z\d])[a-z]:\\(?=[._]?[\p{L}\p{N}]|\s|\*\*)`;
  // The "\\server\" of "\\server\docs".
  const server = String.raw`(?<![\w\\:])\\\\[\w.-]+\\(?=[^\s\\])`;
  // A "*" or "<" belongs to the path only after a backslash, as in "C:\logs\*.log" and "C:\Users\<name>". The last
  // marks of "**C:\logs\**" end the bold text. A link ends the path too, because the backslashes in its name are escaped
  // already: "C:\logs、[C:\\a.md](<C:\a.md>)".
  const rest = String.raw`(?:(?!${INLINE_MARKUP.links.source})[^\s*<]|(?<=\\)[*<](?!\*))*`;
  return new RegExp(`${target}|${tag}|(?:${drive}|${server})${rest}`, 'giu');
})();

const escapeAll = (marks: string): string => marks.replace(/./g, '\\$&');

/**
 * Escapes the Windows paths in a markdown text, so that they are read as they were written. The "\." of "C:\app\.git"
 * would be read as an escaped dot, and the name in "C:\app\__tests__" would become bold.
 */
export function escapeWindowsPaths(markdown: string): string {
  if (!markdown.includes('\\')) return markdown;
  const { masked, restore } = maskMarkup(markdown, ['code', 'urls']);
  return restore(
    masked.replace(PATH_OR_TAG, (path, tag) => tag ?? path.replace(/\\[*_]*/g, escapeAll)),
  );
}
