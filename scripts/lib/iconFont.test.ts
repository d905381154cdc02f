import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { keepCharacters, readFont } from './iconFont.mjs';

const folder = '../../node_modules/@expo/vector-icons/build/vendor/react-native-vector-icons';
const read = (file: string) => readFileSync(new URL(`${folder}/${file}`, import.meta.url));

test('a font that is reduced to some icons draws these icons as before, and no others', () => {
  const whole = read('Fonts/Ionicons.ttf');
  const codes: Record<string, number> = JSON.parse(`${read('glyphmaps/Ionicons.json')}`);
  const codeOf = (name: string) => codes[name] ?? 0;
  const kept = ['add', 'trash-outline', 'warning-outline'];
  const part = keepCharacters(whole, kept.map(codeOf));

  const outlineIn = (font: Buffer, name: string) => {
    const { glyphOf, outline } = readFont(font);
    return outline(glyphOf(codeOf(name)));
  };
  for (const name of kept) {
    expect(outlineIn(part, name).equals(outlineIn(whole, name))).toBe(true);
    expect(outlineIn(part, name).length).toBeGreaterThan(0);
  }
  expect(outlineIn(part, 'airplane').length).toBe(0);
});
