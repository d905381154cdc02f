import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { writeGenerated } from './generated.mjs';
import { root } from './run.mjs';

const packageFolder = path.join(
  root,
  'node_modules/@expo/vector-icons/build/vendor/react-native-vector-icons',
);

/** Reads a TrueType font of icons: its tables by their tags, and the outline of each character. */
export function readFont(font) {
  const tables = new Map();
  for (let entry = 12; entry < 12 + 16 * font.readUInt16BE(4); entry += 16) {
    const start = font.readUInt32BE(entry + 8);
    const tag = font.toString('latin1', entry, entry + 4);
    tables.set(tag, font.subarray(start, start + font.readUInt32BE(entry + 12)));
  }
  const glyphOf = readCharacterMap(tables.get('cmap'));
  const offsets = tables.get('loca');
  if (tables.get('head').readInt16BE(50) !== 1) throw new Error('The icon font has short offsets.');
  const outline = (glyph) =>
    tables
      .get('glyf')
      .subarray(offsets.readUInt32BE(4 * glyph), offsets.readUInt32BE(4 * glyph + 4));
  return { tables, glyphOf, outline, glyphCount: offsets.length / 4 - 1 };
}

/**
 * Returns a function that finds the number of a character's glyph. Format 4 of the map has four lists, with
 * an entry for each range of characters: last character, first character, a number to add, and the distance
 * to a list of glyphs.
 */
function readCharacterMap(table) {
  const map = table.subarray(table.readUInt32BE(8));
  if (map.readUInt16BE(0) !== 4) throw new Error('The icon font has an unknown character map.');
  const rowLength = map.readUInt16BE(6);
  return (code) => {
    let end = 14;
    while (map.readUInt16BE(end) < code) end += 2;
    const start = end + rowLength + 2;
    const delta = start + rowLength;
    const range = delta + rowLength;
    const first = map.readUInt16BE(start);
    if (first > code) return 0;
    const distance = map.readUInt16BE(range);
    const glyph = distance ? map.readUInt16BE(range + distance + 2 * (code - first)) : code;
    return glyph && (glyph + map.readUInt16BE(delta)) & 0xffff;
  };
}

/** Keeps only the outlines of these characters in the font. Every glyph keeps its number. */
export function keepCharacters(font, codes) {
  const { tables, glyphOf, outline, glyphCount } = readFont(font);
  const kept = new Set([0, ...codes.map(glyphOf)]);
  const offsets = Buffer.alloc(4 * (glyphCount + 1));
  const outlines = [];
  let length = 0;
  for (let glyph = 0; glyph < glyphCount; glyph++) {
    if (kept.has(glyph)) {
      outlines.push(padded(outline(glyph)));
      length += outlines.at(-1).length;
    }
    offsets.writeUInt32BE(length, 4 * glyph + 4);
  }
  // The table "post" has the names of all glyphs. In version 3 of the table, they are left out.
  const names = Buffer.from(tables.get('post').subarray(0, 32));
  names.writeUInt32BE(0x30000);
  tables.set('glyf', Buffer.concat(outlines)).set('loca', offsets).set('post', names);
  return writeFont(font.subarray(0, 12), tables);
}

/** Fills a table up to a multiple of four bytes, as the format requires. */
const padded = (table) => Buffer.concat([table, Buffer.alloc(-table.length & 3)]);

function checksum(table) {
  let sum = 0;
  for (let at = 0; at < table.length; at += 4) sum = (sum + table.readUInt32BE(at)) >>> 0;
  return sum;
}

function writeFont(header, tables) {
  const head = Buffer.from(tables.get('head'));
  // The font's checksum goes here at the end. While it is computed, this field has to be 0.
  head.writeUInt32BE(0, 8);
  const parts = [Buffer.concat([header, Buffer.alloc(16 * tables.size)])];
  let start = parts[0].length;
  let entry = 12;
  for (const [tag, table] of tables.set('head', head)) {
    const part = padded(table);
    parts[0].write(tag, entry, 'latin1');
    parts[0].writeUInt32BE(checksum(part), entry + 4);
    parts[0].writeUInt32BE(start, entry + 8);
    parts[0].writeUInt32BE(table.length, entry + 12);
    parts.push(part);
    start += part.length;
    entry += 16;
  }
  const font = Buffer.concat(parts);
  const headStart = font.readUInt32BE(12 + 16 * [...tables.keys()].indexOf('head') + 8);
  font.writeUInt32BE((0xb1b0afba - checksum(font)) >>> 0, headStart + 8);
  return font;
}

/**
 * The icons that the sources name. Some components add "-outline" to a name when they draw the icon, so the
 * icon with that name is kept too.
 */
function usedIcons(names) {
  const sources = readdirSync(path.join(root, 'src'), { recursive: true });
  const words = new Set();
  for (const file of sources.filter((name) => /(?<!\.test)\.tsx?$/.test(name))) {
    const text = readFileSync(path.join(root, 'src', file), 'utf8');
    for (const [, word] of text.matchAll(/['"]([a-z][a-z0-9-]*)['"]/g)) words.add(word);
  }
  return names.filter((name) => words.has(name) || words.has(name.replace(/-outline$/, '')));
}

/** Writes an icon font with only the icons of this app, a tenth of the whole font. Returns its path. */
export function buildIconFont() {
  const file = path.join(root, 'src/ui/icons.generated.ttf');
  const codes = JSON.parse(readFileSync(`${packageFolder}/glyphmaps/Ionicons.json`, 'utf8'));
  const used = usedIcons(Object.keys(codes)).map((name) => codes[name]);
  const font = readFileSync(`${packageFolder}/Fonts/Ionicons.ttf`);
  writeGenerated(file, keepCharacters(font, used));
  return file;
}
