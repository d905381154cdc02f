const BYTE_ORDER_MARK = '\uFEFF';

/** The text of a file; null unless the same bytes come of it when it is written. */
export function editableText(bytes: Uint8Array): string | null {
  const text = new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);
  const written = new TextEncoder().encode(text);
  const isSame = written.length === bytes.length && written.every((byte, at) => byte === bytes[at]);
  // Half the bytes of Latin letters in UTF-16 are zero, which no text field can hold.
  return isSame && !text.includes('\0') ? text : null;
}

/** What a text field shows of it: a field has line ends of its own, and no byte order mark. */
export const fieldText = (text: string): string =>
  text.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n');

/** The text with what was changed in its field. All else stays as it was, to the last line end. */
export function withFieldText(text: string, edited: string): string {
  const shown = fieldText(text);
  const shorter = Math.min(shown.length, edited.length);
  let start = 0;
  while (start < shorter && shown[start] === edited[start]) start += 1;
  let rest = 0;
  while (rest < shorter - start && shown.at(-1 - rest) === edited.at(-1 - rest)) rest += 1;

  const before = text.slice(0, placeOf(text, start));
  const after = text.slice(placeOf(text, shown.length - rest));
  const inserted = edited
    .slice(start, edited.length - rest)
    .replaceAll('\n', lineEndAfter(before) ?? lineEndAfter(text) ?? '\n');
  const head = before + inserted;
  // Two line ends that come to meet must not look like one.
  return head.endsWith('\r') && after.startsWith('\n')
    ? `${head}\r${after.slice(1)}`
    : head + after;
}

/** Where in the text a place of its field lies. */
function placeOf(text: string, shownAt: number): number {
  let place = shownAt + Number(text.startsWith(BYTE_ORDER_MARK));
  for (let at = text.indexOf('\r\n'); at >= 0 && at < place; at = text.indexOf('\r\n', at + 2)) {
    place += 1;
  }
  return place;
}

const lineEndAfter = (text: string) => /(\r\n?|\n)[^\r\n]*$/.exec(text)?.[1];
