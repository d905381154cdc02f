const BYTE_ORDER_MARK = '\uFEFF';

/** The text of a file; null unless the same bytes come of it when it is written. */
export function editableText(bytes: Uint8Array): string | null {
  const text = new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);
  const written = new TextEncoder().encode(text);
  const isSame = written.length === bytes.length && written.every((byte, at) => byte === bytes[at]);
  // Half the bytes of Latin letters in UTF-16 are zero, which no text field can hold.
  return isSame && !text.includes('\0') ? text : null;
}

const withFieldLineEnds = (text: string) => text.replace(/\r\n?/g, '\n');

/** What a text field shows of it: a field has line ends of its own, and no byte order mark. */
export const fieldText = (text: string): string => withFieldLineEnds(text.replace(/^\uFEFF/, ''));

/**
 * The text with what was changed in its field. All else stays as it was, to the last line end, also
 * where the person takes a change back, or cuts everything out and puts it in again.
 */
export function withFieldText(text: string, typed: string, original = text): string {
  // A phone's field may hold what was pasted as it came.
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
  // Two line ends that come to meet must not look like one.
  return head + (head.endsWith('\r') ? after.replace(/^\n+/, asReturns) : after);
}

const asReturns = (lineEnds: string) => '\r'.repeat(lineEnds.length);

/** Halving the step: character by character, a long text would hold up the keys. */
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

/** Where in the text a place of its field lies. */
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
