import {
  appendLocalResourceLineLabel,
  isLocalResourceHref,
  parseLocalResourceLocation,
} from '@/model/message/localResource';
import { FULL_WIDTH_PUNCTUATION } from '@/model/text/fullWidthPunctuation';
import { maskMarkup } from '@/model/text/maskMarkup';

const LINKED_EXTENSIONS =
  'aac avi bash bmp c cc cfg conf cpp cs css csv cts doc docx env gif go h heic heif hpp htm html ' +
  'ico ini java jpeg jpg js json jsonc jsx kt lock log m4a md mdx mov mp3 mp4 mts pdf php plist ' +
  'png ppt pptx properties py rb rs sass scss sh sql svg swift toml ts tsx txt wav webm webp xls ' +
  'xlsx xml yaml yml zip';

const BARE_PATH = (() => {
  const extension = LINKED_EXTENSIONS.split(' ')
    .sort((a, b) => b.length - a.length)
    .join('|');
  // A path after "](" is the target of a link. Not every link is masked, for example none around a picture.
  const opening = `(^|[\\s([{"'${FULL_WIDTH_PUNCTUATION}])(?<!\\]\\()`;
  const root = '(?:[a-z]:[/\\\\]|~[/\\\\]|/|[a-z0-9._-]+[/\\\\])';
  const place = '(?::\\d+(?:[:-]\\d+)?)?';
  const letter = `[^\\s<>()[\\]{}"'${FULL_WIDTH_PUNCTUATION}\\0]`;
  // Full-width brackets may be part of a name, as in "报告（终稿）.docx". After the extension, they end the path,
  // as in "（a.ts:7）".
  const mark = `(?<!\\.(?:${extension})${place})[${FULL_WIDTH_PUNCTUATION.replace(/[，。、；：]/g, '')}]`;
  const rest = `(?:${letter}|${mark})+`;
  const end = `(?=$|[\\s<>()[\\]{}"'${FULL_WIDTH_PUNCTUATION}.,!?;])`;
  return new RegExp(`${opening}(${root}${rest}\\.(?:${extension})${place})${end}`, 'gi');
})();

/** Turns the bare file paths of a markdown text into links; code, links, tags and URLs stay as they are. */
export function autolinkLocalFileReferencesInMarkdown(text: string): string {
  const { masked, restore } = maskMarkup(text);
  return restore(
    masked.replace(BARE_PATH, (match, before: string, path: string) => {
      const link = linkToFile(path);
      return link === null ? match : before + link;
    }),
  );
}

/**
 * Separates a path from the punctuation that follows it in the sentence. A colon after a line number stays
 * with the path: "a.ts:10:".
 */
export function splitAutolinkPathTrailingPunctuation(path: string): {
  path: string;
  trailing: string;
} {
  // The lookbehind lets a match begin only at the first of several marks. Without it, a long row of marks
  // would take quadratic time.
  let end = path.replace(/(?<![.,!?;，。！？；、])[.,!?;，。！？；、]+$/, '').length;
  while (path[end - 1] === ':' && !/:\d+(?::\d+)?:$/.test(path.slice(0, end))) end -= 1;
  return { path: path.slice(0, end), trailing: path.slice(end) };
}

function linkToFile(text: string): string | null {
  const { path, trailing } = splitAutolinkPathTrailingPunctuation(text);
  if (!isLocalResourceHref(path)) return null;
  const label = appendLocalResourceLineLabel(path, parseLocalResourceLocation(path));
  return `[${label.replace(/[[\]\\]/g, '\\$&')}](<${path}>)${trailing}`;
}
