import { closesFence, type FenceOpening, parseFenceOpening } from '@/model/text/codeFence';

/** Languages that may follow an opening fence. Longer names come first, since the first match counts. */
const FENCE_LANGUAGES = (
  'shellscript typescript javascript plaintext dockerfile markdown console python kotlin swift ' +
  'bash fish shell text jsonc html scss rust java yaml toml diff zsh txt jsx tsx json css sql yml ' +
  'ini md sh js ts py go rs'
).split(' ');

/** Languages whose names begin with one of `FENCE_LANGUAGES`. These names must not be split. */
const LONGER_NAMES = (
  'python3 py3 golang gomod mdx json5 jsonl jsonnet javascriptreact typescriptreact javadoc ' +
  'textile sqlite tsv rst'
).split(' ');

const GLUED_FENCE = /(?<![`~])(```|~~~)([a-z][^`~]*)(?:$|\1)/i;
const LANGUAGE_WORD = /^[a-z][\w+#.-]*$/i;
/**
 * What may follow a language in a label, as in `shell-session`, `ts:src/app.ts`, `js{1,3}` and
 * `ts title="app.ts"`.
 */
const REST_OF_LABEL = /^(?:[-+,:][\w./](?!.*\{$)|\s*\{[\d\s,-]+\}|\w*\s+[a-z_]+=["'{])/;
/**
 * What may be the rest of a label, as in `shellsession` and `sh copy`, or code, as in `bashls` and
 * `bash ls`. Two plain words after the language are always code.
 */
const LABEL_OR_CODE = /^(?:\s+\S+(?:\s+(?:[\w-]+=|\{\d).*)?|[\w.]+|\{[^"{}]+\}|\[[^"[\]]+\])\s*$/;
/** A line that looks like prose: a heading, a list, a rule, bold text, or a Chinese sentence. */
const MARKDOWN_BOUNDARY =
  /^(?:(?:#{1,6}|[-*+>]|\d+[.)])\s+\S|([-*_])\1{2,}$|\*\*[^*]|[\u4e00-\u9fff][^`]*[。；：，、])/;

/**
 * Repairs the fences of code blocks. AI models often write a fence on the same line as a sentence or code
 * (_glued_), or forget to close a block. Nothing inside a closed block is changed. In a text that still
 * grows, an open block stays open.
 */
export function normalizeMalformedCodeFences(text: string, growing = false): string {
  if (!/```|~~~/.test(text)) return text;
  const lines = text.split(/\r?\n/);
  const closingLine = closingLineOf(lines);
  for (let index = 0; index < lines.length; index++) {
    const repairedEnd = repairJoinedCodeFence(lines, index);
    const opening = parseFenceOpening(lines[index] ?? '');
    if (!opening) continue;
    const end = repairedEnd ?? closingLine(index, opening);
    if (end !== null) index = end;
    else if (growing) break;
    // A block that is quoted, or indented by more than three characters, is left open.
    else if (opening.prefix.length <= 3 && !opening.prefix.trim()) {
      index = closeLeakingCodeFence(lines, index, opening);
    }
  }
  return lines.join('\n');
}

/** The opening fence that is glued to the end of a sentence, if any. It will get a line of its own. */
export function gluedFenceOpening(line: string): FenceOpening | null {
  const match = GLUED_FENCE.exec(line);
  const [, marks = '', info = ''] = match ?? [];
  const opens = match?.[0] === marks + info && LANGUAGE_WORD.test(info);
  return opens ? { prefix: '', marks, info } : null;
}

/**
 * Repairs a fence that is glued to text or code. Returns the line of its closing fence if that was
 * glued too.
 */
function repairJoinedCodeFence(lines: string[], index: number): number | null {
  const line = lines[index] ?? '';
  const match = GLUED_FENCE.exec(line);
  if (!match) return null;
  const [whole, marks = '', info = ''] = match;
  const before = line.slice(0, match.index);
  const closedAtOnce = whole !== marks + info;
  const endsSoon = closedAtOnce || !!lines[index + 1]?.trimEnd().endsWith(marks);
  const glued = splitGluedInfo(info, endsSoon);

  if (before) {
    const isInPlace = !closedAtOnce && parseFenceOpening(line);
    const isBlock = closedAtOnce ? glued : gluedFenceOpening(line);
    if (isBlock && !isInPlace) lines.splice(index, 1, before, '', line.slice(match.index));
    return null;
  }
  if (!glued) return null;

  lines.splice(index, 1, marks + glued.language, glued.code + line.slice((marks + info).length));
  // The last line of code may be glued to the closing fence too.
  const last = lines.findIndex((other, at) => at > index && other.includes(marks));
  const lastLine = lines[last];
  if (lastLine === undefined || parseFenceOpening(lastLine)) return null;
  const at = lastLine.indexOf(marks);
  const parts = [lastLine.slice(0, at), marks, lastLine.slice(at + marks.length)];
  lines.splice(last, 1, ...parts.filter(Boolean));
  return at ? last + 1 : last;
}

/**
 * Splits the text after an opening fence if code is glued to the language. `endsSoon`: whether the block
 * has no other line of code. If so, a text that may be a label or code counts as code.
 */
function splitGluedInfo(
  info: string,
  endsSoon: boolean,
): { language: string; code: string } | null {
  const lower = info.toLowerCase();
  const word = /^\w*/.exec(lower)?.[0] ?? '';
  const name = LONGER_NAMES.includes(word)
    ? word
    : FENCE_LANGUAGES.find((language) => lower.startsWith(language));
  if (!name) return null;
  const rest = info.slice(name.length);
  if (!rest.trim() || REST_OF_LABEL.test(rest) || (!endsSoon && LABEL_OR_CODE.test(rest)))
    return null;
  return { language: info.slice(0, name.length), code: rest.trimStart() };
}

/**
 * Finds the closing fence of a block. If the next fence names a language, the block was left open, and
 * the closing fence after that belongs to another block. Each search remembers where it ended, since the
 * next search for the same kind of block ends there too. Otherwise a text of many open fences would be
 * read once for each fence.
 */
function closingLineOf(lines: string[]) {
  /** Counted from the end of the text, since repairs add lines above. */
  const ends = new Map<string, number>();
  return (start: number, opening: FenceOpening): number | null => {
    const { prefix, marks, info } = opening;
    const showsMarkdown = /^\s*(?:markdown|mdx?)\s*$/i.test(info);
    const endsAt = (index: number) => {
      const line = lines[index];
      if (line === undefined || closesFence(line, opening)) return true;
      return !showsMarkdown && line.startsWith(marks) && !!parseFenceOpening(line);
    };
    const kind = [prefix.length, prefix.replace(/[^>]/g, ''), marks, showsMarkdown].join();
    let end = lines.length - (ends.get(kind) ?? lines.length);
    if (end <= start || !endsAt(end)) {
      end = start + 1;
      while (!endsAt(end)) end += 1;
      ends.set(kind, lines.length - end);
    }
    return closesFence(lines[end] ?? '', opening) ? end : null;
  };
}

/** Adds the missing closing fence above the prose that follows the code. Returns the fence's line. */
function closeLeakingCodeFence(lines: string[], start: number, opening: FenceOpening): number {
  let lastCode = start;
  let sawBlank = false;
  for (let index = start + 1; index < lines.length; index++) {
    const line = lines[index] ?? '';
    if (closesFence(line, opening)) return index;
    if (!line.trim()) sawBlank = true;
    else if (sawBlank && lastCode > start && MARKDOWN_BOUNDARY.test(line.trim())) break;
    else lastCode = index;
  }
  lines.splice(lastCode + 1, 0, opening.prefix + opening.marks);
  return lastCode + 1;
}
