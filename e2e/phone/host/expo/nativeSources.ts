import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { PhonePlatform } from '../../phone';

export interface Signature {
  /** Infinity if the source names another function instead of listing parameters. */
  parameters: number;
  /** The number of parameters without the optional ones at the end. */
  required: number;
  isAsync: boolean;
}

/** The functions and values that a native module declares in its Kotlin or Swift source. */
export interface Declared {
  functions: Map<string, Signature>;
  /** Functions of the class itself, not of its objects. */
  statics: Map<string, Signature>;
  values: Set<string>;
  /** Whether the module also has values that another part of its source defines. */
  hasMoreValues: boolean;
  classes: Map<string, Declared>;
  views: Map<string, { props: Set<string>; events: Set<string> }>;
}

const nodeModules = fileURLToPath(new URL('../../../../node_modules/', import.meta.url));
/** The folder of the app's own modules. */
const ownModules = fileURLToPath(new URL('../../../../modules/', import.meta.url));
const known = new Map<PhonePlatform, Map<string, Declared>>();

/** All Expo modules with native code for this platform. */
export function declaredModules(platform: PhonePlatform): Map<string, Declared> {
  const modules = known.get(platform) ?? readModules(platform);
  known.set(platform, modules);
  return modules;
}

function readModules(platform: PhonePlatform) {
  const modules = new Map<string, Declared>();
  for (const folder of expoPackages()) {
    const sources = join(folder, platform);
    if (!existsSync(sources)) continue;
    for (const path of readdirSync(sources, { recursive: true }) as string[]) {
      if (!/\.(kt|swift)$/.test(path) || /[Tt]ests?\//.test(path)) continue;
      const code = readFileSync(join(sources, path), 'utf8');
      if (!/\bModuleDefinition\b/.test(code)) continue;
      const named = /(?<![.\w])Name\((?:"(\w+)"|(?:\w+\.)*(\w+))\)/.exec(code);
      const name =
        named?.[1] ?? new RegExp(`\\b${named?.[2]}(?:: String)? = "(\\w+)"`).exec(code)?.[1];
      if (name) modules.set(name, readDefinition(code));
    }
  }
  return modules;
}

function expoPackages(): string[] {
  const inside = (folder: string, start = '') =>
    existsSync(folder)
      ? readdirSync(folder)
          .filter((name) => name.startsWith(start))
          .map((name) => join(folder, name))
      : [];
  const packages = [...inside(nodeModules, 'expo'), ...inside(`${nodeModules}@expo`)];
  return [
    ...packages.flatMap((folder) => [folder, ...inside(join(folder, 'node_modules/@expo'))]),
    ...inside(ownModules),
  ];
}

const emptyDeclaration = (): Declared => ({
  functions: new Map(),
  statics: new Map(),
  values: new Set(),
  hasMoreValues: false,
  classes: new Map(),
  views: new Map(),
});

/** A declaration such as `AsyncFunction("read") {`, or a single brace. */
const DECLARATION =
  /\b(?<kind>Class(?:<\w+>)?|View|(?:Static)?(?:Async)?Function(?:<[^>]*>)?|Property|Constant|Prop|Events)\((?<what>[^)]*)\)(?<block>(?: Coroutine)? ?\{)?|[{}]/g;

/** Follows the braces, because a declaration inside a class or a view belongs to that class or view. */
function readDefinition(code: string): Declared {
  const module = emptyDeclaration();
  module.hasMoreValues = /\bConstants\s*[({]/.test(code);
  let depth = 0;
  let inner: { depth: number; name: string; owner: Declared; view: boolean } | undefined;

  for (const match of code.matchAll(DECLARATION)) {
    const { kind, what = '', block } = match.groups ?? {};
    if (!kind) {
      depth += match[0] === '{' ? 1 : -1;
      if (inner && depth < inner.depth) inner = undefined;
      continue;
    }
    const strings = [...what.matchAll(/"(\w+)"/g)].map(([, name]) => name as string);
    const name = strings[0] ?? /\b(\w+)(?:::class|\.self)/.exec(what)?.[1];
    if (block) depth += 1;
    if (!name) continue;

    if (/^(Class|View)/.test(kind)) {
      const owner = emptyDeclaration();
      inner = { depth, name, owner, view: kind === 'View' };
      if (inner.view) module.views.set(name, { props: new Set(), events: new Set() });
      else module.classes.set(name, owner);
      continue;
    }
    const view = inner?.view ? module.views.get(inner.name) : undefined;
    const owner = inner?.owner ?? module;
    if (kind === 'Prop') view?.props.add(name);
    else if (kind === 'Events') for (const event of strings) view?.events.add(event);
    else if (kind === 'Property' || kind === 'Constant') owner.values.add(name);
    else {
      const isStatic = kind.startsWith('Static');
      const all = block && parametersOf(code.slice(match.index + match[0].length));
      // A method gets its object as the first parameter, which the app doesn't pass.
      const own = all && inner && !isStatic ? all.slice(1) : all;
      const signature = {
        parameters: own ? own.length : Infinity,
        required: own ? own.findLastIndex((parameter) => !/\?\s*$/.test(parameter)) + 1 : 0,
        isAsync: kind.includes('Async'),
      };
      (isStatic ? owner.statics : owner.functions).set(name, signature);
    }
  }
  return module;
}

/**
 * Reads "{ one: String, two: Map<String, Int> ->" in Kotlin, and "{ (one: String, two: Int) in" in
 * Swift.
 */
function parametersOf(body: string): string[] {
  const kotlin = /^\s*([^{}()=]*?)\s*->/.exec(body)?.[1];
  const swift = /^\s*(?:\[[^\]]*\]\s*)?\(([^{}]*?)\)[^{}\n]*\bin\b/.exec(body)?.[1];
  const list = swift ?? kotlin ?? /^\s*(\w+)\s+in\b/.exec(body)?.[1];
  if (!list) return [];
  return list
    .replace(/<[^<>]*(?:<[^<>]*>[^<>]*)*>|\[[^\]]*\]/g, '')
    .split(',')
    .filter((parameter) => parameter.trim() && !/:\s*Promise\b/.test(parameter));
}
