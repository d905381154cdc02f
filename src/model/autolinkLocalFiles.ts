import {
  appendLocalResourceLineLabel,
  isLocalResourceHref,
  parseLocalResourceLocation,
} from '@/model/localResource';

const LINKED_EXTENSIONS =
  'aac avi bash bmp c cc cfg conf cpp cs css csv cts doc docx env gif go h heic heif hpp htm html ' +
  'ico ini java jpeg jpg js json jsonc jsx kt lock log m4a md mdx mov mp3 mp4 mts pdf php plist ' +
  'png ppt pptx properties py rb rs sass scss sh sql svg swift toml ts tsx txt wav webm webp xls ' +
  'xlsx xml yaml yml zip';

const BARE_PATH = (() => {
  const extension = LINKED_EXTENSIONS.split(' ')
    .sort((a, b) => b.length - a.length)
    .join('|');
  const opening = `(^|[\\s([{"'，。；：、])`;
  const root = '(?:[a-z]:[/\\\\]|~[/\\\\]|/|[a-z0-9._-]+[/\\\\])';
  const rest = `[^\\s<>()[\\]{}"'，。；：、\\0]+`;
  const place = '(?::\\d+(?:[:-]\\d+)?)?';
  const end = `(?=$|[\\s<>()[\\]{}"'，。；：、.,!?;])`;
  return new RegExp(`${opening}(${root}${rest}\\.(?:${extension})${place})${end}`, 'gi');
})();

const INLINE_MARKUP = [
  /`[^`\n]+`/g,
  /!?\[(?:\\.|[^\]\\\n])*\]\((?:<[^>\n]+>|[^)\n]+)\)/g,
  /<[^>\n]+>/g,
  /\b(?:https?|mailto|tel|data|javascript|vbscript|blob|ftp):[^\s<>()]+/gi,
];

interface TextRange {
  start: number;
  end: number;
}

/** Turns the bare file paths of a markdown text into links; code, links, tags and URLs stay as they are. */
export function autolinkLocalFileReferencesInMarkdown(text: string): string {
  const untouched: string[] = [];
  let masked = '';
  let position = 0;
  for (const { start, end } of protectedRanges(text)) {
    if (start < position) continue;
    masked += `${text.slice(position, start)}\0VTREF${untouched.length}\0`;
    untouched.push(text.slice(start, end));
    position = end;
  }
  masked += text.slice(position);

  return masked
    .replace(BARE_PATH, (match, before: string, path: string) => {
      const link = linkToFile(path);
      return link === null ? match : before + link;
    })
    .replace(/\0VTREF(\d+)\0/g, (_, index: string) => untouched[Number(index)] ?? '');
}

/** Separates the sentence's punctuation from a path at its end. "a.ts:10:" keeps its line number's colons. */
export function splitAutolinkPathTrailingPunctuation(path: string): {
  path: string;
  trailing: string;
} {
  let end = path.replace(/[.,!?;，。！？；、]+$/, '').length;
  while (path[end - 1] === ':' && !/:\d+(?::\d+)?:$/.test(path.slice(0, end))) end -= 1;
  return { path: path.slice(0, end), trailing: path.slice(end) };
}

function linkToFile(text: string): string | null {
  const { path, trailing } = splitAutolinkPathTrailingPunctuation(text);
  if (!isLocalResourceHref(path)) return null;
  const label = appendLocalResourceLineLabel(path, parseLocalResourceLocation(path));
  return `[${label.replace(/[[\]\\]/g, '\\$&')}](<${path}>)${trailing}`;
}

function protectedRanges(text: string): TextRange[] {
  const ranges = fencedCodeBlocks(text);
  for (const pattern of INLINE_MARKUP) {
    for (const match of text.matchAll(pattern)) {
      ranges.push({ start: match.index, end: match.index + match[0].length });
    }
  }
  return ranges.sort((a, b) => a.start - b.start);
}

/** A fence without its closing line protects the rest of the text: the answer may still be streaming. */
function fencedCodeBlocks(text: string): TextRange[] {
  const blocks: TextRange[] = [];
  let open: { start: number; fence: string } | null = null;
  let start = 0;
  for (const line of text.split('\n')) {
    const end = start + line.length;
    if (open) {
      if (line.trimEnd() === open.fence) {
        blocks.push({ start: open.start, end });
        open = null;
      }
    } else {
      const fence = /^ {0,3}(?:`{3,}|~{3,})/.exec(line)?.[0];
      if (fence && end < text.length) open = { start, fence };
    }
    start = end + 1;
  }
  if (open) blocks.push({ start: open.start, end: text.length });
  return blocks;
}
