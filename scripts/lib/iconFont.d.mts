export function readFont(font: Buffer): {
  glyphOf(code: number): number;
  outline(glyph: number): Buffer;
};
export function keepCharacters(font: Buffer, codes: readonly number[]): Buffer;
