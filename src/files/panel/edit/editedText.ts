const BYTE_ORDER_MARK = '\uFEFF';

/** The text of a file, or null if writing this text would change the file's bytes. */
export function editableText(bytes: Uint8Array): string | null {
  const text = new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);
  const written = new TextEncoder().encode(text);
  const isSame = written.length === bytes.length && written.every((byte, at) => byte === bytes[at]);
  // A file in UTF-16 may pass this check too. It can't be edited, because a text field can't show its zero
  // characters.
  return isSame && !text.includes('\0') ? text : null;
}

const withFieldLineEnds = (text: string) => text.replace(/\r\n?/g, '\n');

/** The text as a text field shows it: with "\n" at the end of each line, and without a byte order mark. */
export const fieldText = (text: string): string => withFieldLineEnds(text.replace(/^\uFEFF/, ''));

/**
 * Applies the changes that the person made in the text field to the file's text. All other characters stay
 * the same, also line ends that the field shows differently. If the field shows the `original` text again,
 * for example after an undo, that text is returned unchanged.
 */
export function withFieldText(text: string, typed: string, original = text): string {
  // On a phone, pasted text may keep its own line ends in the field.
  const edited = withFieldLineEnds(typed);
  if (edited === fieldText(original)) return original;
  const shown = fieldText(text);
  const start = sharedLength(shown, edited, (part, from, to) => part.slice(from, to));
  const end = sharedLength(shown.slice(start), edited.slice(start), (part, from, to) =>
    part.slice(part.length - to, part.length - from),
  );

  const before = text.slice(0, placeOf(text, start));
  const after = text.slice(placeOf(text, shown.length - end));
  const lineEnd = lastLineEnd(before) || lastLineEnd(text) || lastLineEnd(original) || '\n';
  const inserted = edited.slice(start, edited.length - end).replaceAll('\n', lineEnd);
  const head = before + inserted;
  // "\r" and a "\n" after it would become a single line end. Therefore the "\n" is written as "\r" too.
  return head + (head.endsWith('\r') ? after.replace(/^\n+/, asReturns) : after);
}

const asReturns = (lineEnds: string) => '\r'.repeat(lineEnds.length);

/**
 * Counts the characters that two texts share at one end, which `cut` chooses. Long pieces are compared first,
 * because comparing each character would delay typing.
 */
function sharedLength(a: string, b: string, cut: (of: string, from: number, to: number) => string) {
  const shorter = Math.min(a.length, b.length);
  let shared = 0;
  for (let step = shorter; step > 0; ) {
    const next = shared + step;
    if (next <= shorter && cut(a, shared, next) === cut(b, shared, next)) shared = next;
    else step = Math.floor(step / 2);
  }
  return shared;
}

/** Converts a position in the field into a position in the text. */
function placeOf(text: string, shownAt: number): number {
  let place = shownAt + Number(text.startsWith(BYTE_ORDER_MARK));
  for (let at = text.indexOf('\r\n'); at >= 0 && at < place; at = text.indexOf('\r\n', at + 2)) {
    place += 1;
  }
  return place;
}

function lastLineEnd(text: string): string {
  const at = Math.max(text.lastIndexOf('\n'), text.lastIndexOf('\r'));
  return text.slice(text.startsWith('\r\n', at - 1) ? at - 1 : at, at + 1);
}
