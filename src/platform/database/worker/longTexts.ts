/**
 * SQLite's worker leaves long texts as bytes, and the page decodes them. The browser hands bytes over without a
 * copy, while it would copy a text twice. The list of all sessions is one text of several megabytes.
 */
const LONG_TEXT = 100_000;

const utf8 = new TextDecoder('utf-8', { ignoreBOM: true });

export type Row = Record<string, unknown>;

/** Called in the worker for each text of a result. */
export const textOrBytes = (bytes: Uint8Array): string | Uint8Array =>
  bytes.length > LONG_TEXT ? bytes : utf8.decode(bytes);

/** The memory of all long texts in these rows, for `postMessage` to hand over. */
export const longTextsIn = (rows: readonly Row[]): ArrayBufferLike[] =>
  rows.flatMap((row) =>
    Object.values(row).flatMap((value) => (value instanceof Uint8Array ? value.buffer : [])),
  );

/** Called in the page for each result. */
export function decodeLongTexts(rows: readonly Row[]): void {
  for (const row of rows) {
    for (const [column, value] of Object.entries(row)) {
      if (value instanceof Uint8Array) row[column] = utf8.decode(value);
    }
  }
}
