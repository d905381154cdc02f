import { readdirSync, readFileSync } from 'node:fs';
import { SourceMap, type SourceMapPayload } from 'node:module';
import { fileURLToPath } from 'node:url';
import { Script } from 'node:vm';
import type { PhonePlatform } from '../phone';

export type Bundle = ReturnType<typeof readBundle>;

const bundles = new Map<PhonePlatform, Bundle>();

/** The app as `npm test` has built it. Phones of one process share what the engine made of it. */
export function bundleFor(platform: PhonePlatform): Bundle {
  const bundle = bundles.get(platform) ?? readBundle(platform);
  bundles.set(platform, bundle);
  return bundle;
}

function readBundle(platform: PhonePlatform) {
  const folder = fileURLToPath(
    new URL(`../../../dist/${platform}/_expo/static/js/${platform}/`, import.meta.url),
  );
  const name = readdirSync(folder).find((file) => file.endsWith('.js'));
  if (!name) throw new Error(`There is no bundle in ${folder}.`);
  const code = readFileSync(folder + name, 'utf8');
  let map: SourceMap | undefined;

  /** Where in the sources something stands that the bundle has at a line and column. */
  function sourceOf(line: number, column: number): string | undefined {
    map ??= new SourceMap(
      JSON.parse(readFileSync(`${folder}${name}.map`, 'utf8')) as SourceMapPayload,
    );
    const entry = map.findEntry(line - 1, column - 1);
    if (!('originalSource' in entry)) return undefined;
    const path = entry.originalSource.replace(/^.*?\/(?=(src|node_modules)\/)/, '');
    return `${path}:${entry.originalLine + 1}`;
  }

  return {
    name,
    script: new Script(code, { filename: name }),
    sourceOf,
    /** Where a function of the app was written. */
    sourceOfFunction(text: string): string | undefined {
      const at = code.indexOf(text);
      if (at < 0) return undefined;
      const before = code.slice(0, at);
      return sourceOf(before.split('\n').length, at - before.lastIndexOf('\n'));
    },
  };
}
