import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { SourceMap, type SourceMapPayload } from 'node:module';
import { fileURLToPath } from 'node:url';
import { Script } from 'node:vm';
import type { PhonePlatform } from '../phone';

export type Bundle = ReturnType<typeof readBundle>;

/**
 * A regular expression with the flag "v". The phones' engine can't parse it, and would refuse the whole
 * bundle.
 */
const FLAG_V =
  /(?<=[(=,:[!&|?{};\n]|return)\/(?![*/])(?:[^/\\\n[]|\\.|\[(?:[^\]\\\n]|\\.)*\])+\/[dgimsuy]*v[dgimsuy]*(?![\w$])/;

const bundles = new Map<PhonePlatform, Bundle>();

/** The app as `npm test` has built it. Phones in one process share the compiled script. */
export function bundleFor(platform: PhonePlatform): Bundle {
  const bundle = bundles.get(platform) ?? readBundle(platform);
  bundles.set(platform, bundle);
  return bundle;
}

function readBundle(platform: PhonePlatform) {
  const folder = fileURLToPath(
    new URL(`../../../dist/${platform}/_expo/static/js/${platform}/`, import.meta.url),
  );
  const name = existsSync(folder) && readdirSync(folder).find((file) => file.endsWith('.js'));
  if (!name) throw new Error(`There is no app yet: npm run bundle ${platform}`);
  const code = readFileSync(folder + name, 'utf8');
  let map: SourceMap | undefined;

  /** Converts a line and column of the bundle to a place in the sources. */
  function sourceOf(line: number, column: number): string | undefined {
    map ??= new SourceMap(
      JSON.parse(readFileSync(`${folder}${name}.map`, 'utf8')) as SourceMapPayload,
    );
    const entry = map.findEntry(line - 1, column - 1);
    if (!('originalSource' in entry)) return undefined;
    const path = entry.originalSource.replace(/^.*?\/(?=(src|node_modules)\/)/, '');
    return `${path}:${entry.originalLine + 1}`;
  }

  function sourceAt(index: number): string | undefined {
    const before = code.slice(0, index);
    return sourceOf(before.split('\n').length, index - before.lastIndexOf('\n'));
  }

  const unreadable = FLAG_V.exec(code);
  if (unreadable) {
    const [literal] = unreadable;
    const place = sourceAt(unreadable.index);
    throw new Error(`A phone's engine cannot read ${literal}, which has the flag "v": ${place}`);
  }

  return {
    name,
    script: new Script(code, { filename: name }),
    sourceOf,
    /** The place in the sources where a function was written. */
    sourceOfFunction(text: string): string | undefined {
      const index = code.indexOf(text);
      return index < 0 ? undefined : sourceAt(index);
    },
  };
}
