import vm from 'node:vm';

/** A value from the app's own script context. */
// biome-ignore lint/suspicious/noExplicitAny: the app may pass values of any type
export type Foreign = any;

/** Functions that Node has, but not the phones' engine. */
const MISSING = `
  const lacks = (owner, path, names) => {
    for (const name of names) {
      Object.defineProperty(owner, name, {
        configurable: true,
        get() { reportMissing(path + name); },
        set(value) { Object.defineProperty(this, name, { value, configurable: true, writable: true }); },
      });
    }
  };
  lacks(globalThis, '', ['localStorage', 'sessionStorage', 'indexedDB', 'addEventListener', 'matchMedia']);
  lacks(Array.prototype, 'Array.prototype.', ['toSorted']);
  lacks(Array, 'Array.', ['fromAsync']);
  lacks(Object, 'Object.', ['groupBy']);
  lacks(Map, 'Map.', ['groupBy']);
  lacks(Uint8Array.prototype, 'Uint8Array.prototype.', ['toBase64', 'toHex', 'setFromBase64', 'setFromHex']);
  lacks(Uint8Array, 'Uint8Array.', ['fromBase64', 'fromHex']);
  for (const name of ['PluralRules', 'Segmenter', 'ListFormat', 'RelativeTimeFormat', 'DisplayNames', 'Locale', 'DurationFormat'])
    delete Intl[name];
  const iterator = Object.getPrototypeOf(Object.getPrototypeOf([][Symbol.iterator]()));
  for (const name of Object.getOwnPropertyNames(iterator)) delete iterator[name];
  for (const name of ['Iterator', 'FinalizationRegistry', 'structuredClone', 'WebAssembly', 'SharedArrayBuffer', 'Atomics', 'console'])
    delete globalThis[name];
  const Native = RegExp;
  const check = ([, flags = '']) => {
    if (String(flags).includes('v')) throw new SyntaxError('Invalid flags supplied to RegExp constructor');
  };
  globalThis.RegExp = new Proxy(Native, {
    construct: (target, args, made) => (check(args), Reflect.construct(target, args, made)),
    apply: (target, self, args) => (check(args), target(...args)),
  });
  Native.prototype.constructor = RegExp;
`;

/** Functions that create values inside the app's context. */
const HELPERS = `({
  callable: (run) => function (...args) { return run(this, args); },
  promise: (start) => new Promise(start),
  error: (message, code) => Object.assign(new Error(message), code === undefined ? {} : { code }),
  bytes: (length) => new Uint8Array(length),
  array: () => [],
  object: (prototype = Object.prototype) => Object.create(prototype),
  isOwn: (value) => value instanceof Object,
})`;

/**
 * Thrown when the app calls the system in a way that fails on every phone, or that this simulated phone
 * doesn't support yet. This counts as a fault even if the app catches the error.
 */
export class Misuse extends Error {}

/** An object of the system. The app can keep it and pass it back, but not look into it. */
export abstract class Opaque {
  protected readonly isOpaque = true;
}

/**
 * An empty script context with the limits of a phone's engine, and functions that pass values into it.
 * `reportMissing` is called for each attempt to use a missing function, because the app may catch the error.
 */
export function createRealm(
  reportMisuse: (error: Foreign) => void,
  reportMissing: (name: string) => void,
) {
  const context = vm.createContext();
  const run = (code: string): Foreign => vm.runInContext(code, context);
  run(`(reportMissing) => {${MISSING}}`)((name: string) => reportMissing(name));
  run('Error.stackTraceLimit = 60; void 0');
  const make = run(HELPERS);
  const handles = new WeakMap<Opaque, Foreign>();
  const objects = new WeakMap<Foreign, Opaque>();
  const prototypes = new Map<unknown, Foreign>();

  function handleOf(thing: Opaque): Foreign {
    let handle = handles.get(thing);
    if (!handle) {
      handle = make.object(prototypes.get(thing.constructor));
      linkHandle(handle, thing);
    }
    return handle;
  }
  /** Stores which object of the system belongs to an object in the app's context. */
  function linkHandle(handle: Foreign, thing: Opaque) {
    handles.set(thing, handle);
    objects.set(handle, thing);
  }

  function errorToApp(error: unknown): Foreign {
    if (make.isOwn(error)) return error;
    const { message, code } = error as { message?: string; code?: string };
    return make.error(message ?? String(error), code);
  }

  function thrown(error: unknown): Foreign {
    const copy = errorToApp(error);
    if (error instanceof Misuse) reportMisuse(copy);
    return copy;
  }

  /** Copies a value into the app's context, so that nothing in it leads back to Node. */
  function toApp(value: unknown): Foreign {
    if (typeof value === 'function') {
      if (make.isOwn(value)) return value;
      return make.callable((self: Foreign, args: Foreign[]) => {
        try {
          return toApp(value.apply(self, args));
        } catch (error) {
          throw thrown(error);
        }
      });
    }
    if (typeof value !== 'object' || value === null || make.isOwn(value)) return value;
    if (value instanceof Opaque) return handleOf(value);
    if (value instanceof Promise) {
      return make.promise((resolve: (value: Foreign) => void, reject: (error: Foreign) => void) =>
        value.then(
          (result) => resolve(toApp(result)),
          (error) => reject(thrown(error)),
        ),
      );
    }
    if (value instanceof Error) return errorToApp(value);
    if (value instanceof ArrayBuffer) return toApp(new Uint8Array(value)).buffer;
    if (ArrayBuffer.isView(value)) {
      const source = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
      const bytes = make.bytes(source.length);
      bytes.set(source);
      return bytes;
    }
    if (Array.isArray(value)) {
      const array = make.array();
      for (const item of value) array.push(toApp(item));
      return array;
    }
    const object = make.object();
    for (const [key, item] of Object.entries(value)) object[key] = toApp(item);
    return object;
  }

  return {
    context,
    global: run('globalThis'),
    run,
    toApp,
    errorToApp,
    linkHandle,
    /** Returns the object of the system that belongs to an object of the app. */
    objectOf: <T extends Opaque>(handle: Foreign) => objects.get(handle) as T,
    /** Gives the app's objects for this class their methods and fields. */
    setPrototype: (kind: unknown, prototype: Foreign) => void prototypes.set(kind, prototype),
  };
}

/** The bytes of a buffer from the app, without a copy. */
export const bytesOf = (value: Foreign): Buffer =>
  value.byteOffset === undefined
    ? Buffer.from(value)
    : Buffer.from(value.buffer, value.byteOffset, value.byteLength);

/** Copies plain data from the app into Node. */
export const fromApp = <T = Foreign>(value: Foreign): T =>
  value === undefined ? value : JSON.parse(JSON.stringify(value));
