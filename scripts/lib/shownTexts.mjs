import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import vm from 'node:vm';
import { buildSync } from 'esbuild';
import { writeGenerated } from './generated.mjs';
import { root } from './run.mjs';

const ASSETS = ['.jpg', '.png', '.ttf', '.wasm', '.webp'];

const build = (entry, options) =>
  buildSync({
    absWorkingDir: root,
    entryPoints: [entry],
    bundle: true,
    packages: 'external',
    loader: Object.fromEntries(ASSETS.map((ending) => [ending, 'empty'])),
    outdir: 'texts',
    write: false,
    logLevel: 'error',
    ...options,
  });

/**
 * The source files of a surface. `platform/` is read as a whole, because each device uses another part
 * of it.
 */
function readSources(surface) {
  const { metafile } = build('src/entry.tsx', {
    // With the name of the surface and `minifySyntax`, the compiler leaves out the code of other surfaces.
    define: { 'process.env.EXPO_PUBLIC_SURFACE': JSON.stringify(surface) },
    minifySyntax: true,
    metafile: true,
  });
  const devices = readdirSync(path.join(root, 'src/platform'), { recursive: true });
  const files = new Set([
    ...Object.keys(metafile.inputs),
    ...devices.map((name) => `src/platform/${name}`),
  ]);
  return [...files]
    .filter((name) => /^src\/(?!i18n\/.+\/).*(?<!\.test)\.tsx?$/.test(name))
    .map((name) => readFileSync(path.join(root, name), 'utf8'));
}

/**
 * Finds out which texts some code can use. The code contains a text's key as a word, or composes it, as
 * in `voice_chief_status_${state}`. The endings of plurals never appear in code.
 */
export function findNamedKeys(sources) {
  const words = new Set();
  const forms = new Set();
  for (const source of sources) {
    for (const [word] of source.matchAll(/\w+/g)) words.add(word);
    // Searched at every backtick, because a template may contain another one.
    for (const [, template] of source.matchAll(/(?=`([^`\s]*\$\{[^`]*)`)/g)) {
      const parts = template.split(/\$\{[^}]*\}/);
      // A key consists of words that are joined by "_". Other templates are no keys.
      if (/^\w*_\w*$/.test(parts.join(''))) forms.add(parts.join('\\w+'));
    }
  }
  const isBuilt = new RegExp(`^(${[...forms].join('|')})$`);
  return (key) =>
    [key, key.replace(/_(one|other)$/, '')].some((name) => words.has(name) || isBuilt.test(name));
}

/** The value that a TypeScript file exports under this name. */
function readExport(file, name) {
  const { outputFiles } = build(file, { format: 'iife', globalName: 'exported' });
  return vm.runInNewContext(`${outputFiles[0].text};exported`, { process })[name];
}

/** The keys of other texts that a text includes, such as `$t(people_count, …)`. */
const quotedKeys = (texts) => Object.values(texts).flatMap((text) => text.match(/\$t\(\w+/g) ?? []);

/**
 * Writes a surface's texts without those that it never shows. Returns the replacement for each file of
 * texts.
 */
export function buildShownTexts(surface) {
  const name = surface === 'browser' ? 'web' : 'app';
  const sources = readSources(surface);
  return new Map(
    readExport('src/model/text/language.ts', 'LANGUAGES').map((language) => {
      const file = path.join(root, `src/i18n/${language}/${name}.ts`);
      const texts = readExport(file, name);
      const isNamed = findNamedKeys([...sources, ...quotedKeys(texts)]);
      const shown = Object.fromEntries(Object.entries(texts).filter(([key]) => isNamed(key)));
      const generated = path.join(root, `src/i18n/${language}.${surface}.generated.js`);
      writeGenerated(generated, `export const ${name} = ${JSON.stringify(shown)};\n`);
      return [file, generated];
    }),
  );
}
