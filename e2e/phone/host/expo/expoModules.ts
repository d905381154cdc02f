import type { PhonePlatform } from '../../phone';
import type { Engine } from '../engine';
import type { Faults } from '../faults';
import { type Foreign, Misuse, Opaque } from '../realm';
import { installExpoCore } from './expoCore';
import { type Declared, declaredModules, type Signature } from './nativeSources';

/** A replacement for one native module: its functions, values and classes. */
export type Parts = Record<string, unknown>;

type OpaqueClass = new (...args: Foreign[]) => Opaque;

const isClass = (value: unknown): value is OpaqueClass =>
  typeof value === 'function' && value.prototype instanceof Opaque;

/** Members that libraries read although some modules don't have them. */
const OPTIONAL = new Set([
  'startObserving',
  'stopObserving',
  'removeListeners',
  'ViewPrototypes',
  'digestAsync',
]);

/** Expo's native modules. Each has only the members that its Kotlin or Swift source declares. */
export function installExpoModules(
  platform: PhonePlatform,
  engine: Engine,
  faults: Faults,
  allParts: Record<string, Parts>,
  absent: Set<string>,
) {
  const { global, run, toApp, errorToApp, objectOf, linkHandle, setPrototype } = engine;
  const declared = declaredModules(platform);
  installExpoCore(engine, declared);
  const { SharedObject, NativeModule } = global.expo;
  const modules = new Map<string, Foreign>();

  const missing = (text: string) => faults.add('Missing', errorToApp(new Error(text)));

  /** Returns the error that the app gets. The stack of `caller` shows where the app made the call. */
  const failure = (path: string, error: unknown, caller?: Foreign) => {
    // A misuse is recorded at once, because the app may catch the error and continue.
    if (error instanceof Misuse) {
      const { message, stack } = errorToApp(error);
      faults.crash('Refused', { message, stack: caller?.stack ?? stack });
    }
    const { message, code } = error as { message: string; code?: string };
    const [place, name] = /^(.*)\.(.*?)$/.exec(path)?.slice(1) ?? ['', path];
    const start =
      platform === 'android'
        ? `Call to function '${place}.${name}' has been rejected.`
        : `Calling the '${name}' function has failed`;
    return errorToApp({
      message: `${start}\n→ Caused by: ${message}`,
      code: code ?? 'ERR_UNEXPECTED',
    });
  };

  function functionOf(path: string, signature: Signature, body?: Foreign) {
    const { parameters, required, isAsync } = signature;
    async function callLater(self: unknown, args: Foreign[], caller: Foreign) {
      await new Promise(setImmediate);
      return call(self, args, caller);
    }
    function call(self: unknown, args: Foreign[], caller: Foreign) {
      try {
        if (!body) throw new Misuse(`This phone has no ${path} yet.`);
        if (args.length > parameters || args.length < required) {
          const takes = [...new Set([required, parameters])].join(' to ');
          throw new Misuse(`${path} takes ${takes} arguments, and got ${args.length}.`);
        }
        const result = body.apply(
          self,
          args.map((value) => objectOf(value) ?? value),
        );
        return result instanceof Promise ? result.catch((error) => refuse(error, caller)) : result;
      } catch (error) {
        return refuse(error, caller);
      }
    }
    function refuse(error: unknown, caller: Foreign): never {
      throw failure(path, error, caller);
    }
    return toApp(function (this: Foreign, ...args: Foreign[]) {
      const self = objectOf(this) ?? this;
      // Created before the call, because later the stack no longer contains the caller.
      const caller = errorToApp(new Error(path));
      if (!isAsync) return call(self, args, caller);
      const result = callLater(self, args, caller);
      // An app that has ended gets no answer.
      return new Promise((resolve, reject) => {
        result.then(
          (value) => engine.hasEnded() || resolve(value),
          (error) => engine.hasEnded() || reject(error),
        );
      });
    });
  }

  /** A class in the app's context. Each of its objects belongs to an object of the class `Ours`. */
  function classOf(path: string, declaration: Declared, Ours?: OpaqueClass): Foreign {
    const Theirs = run(
      '(Base, create) => class extends Base { constructor(...args) { super(); create(this, args); } }',
    )(SharedObject, (self: Foreign, args: Foreign[]) => {
      try {
        if (!Ours) throw new Misuse(`This phone has no ${path} yet.`);
        linkHandle(self, new Ours(...args.map((value) => objectOf(value) ?? value)));
      } catch (error) {
        throw failure(`${path}.constructor`, error);
      }
    });
    const members = Ours ? Object.getOwnPropertyDescriptors(Ours.prototype) : {};
    for (const [name, shape] of declaration.functions) {
      Theirs.prototype[name] = functionOf(`${path}.${name}`, shape, members[name]?.value);
    }
    for (const [name, signature] of declaration.statics) {
      const ours = (Ours as unknown as Parts | undefined)?.[name];
      Theirs[name] = functionOf(`${path}.${name}`, signature, ours);
    }
    for (const name of declaration.values) {
      const { get, set } = members[name] ?? {};
      Object.defineProperty(Theirs.prototype, name, {
        configurable: true,
        enumerable: true,
        get: toApp(function (this: Foreign) {
          if (!get) throw new Misuse(`This phone has no ${path}.${name} yet.`);
          return get.call(objectOf(this));
        }),
        set:
          set &&
          toApp(function (this: Foreign, value: Foreign) {
            set.call(objectOf(this), value);
          }),
      });
    }
    if (Ours) setPrototype(Ours, Theirs.prototype);
    return Theirs;
  }

  /**
   * Refuses members that the native source doesn't declare, because the app could not use them on a
   * phone.
   */
  function refuseUndeclared(name: string, parts: Parts, declaration: Declared) {
    const { functions, values, classes, hasMoreValues } = declaration;
    for (const [member, value] of Object.entries(parts)) {
      // Undefined stands for a member that the library reads although it doesn't exist.
      if (value === undefined) continue;
      if (functions.has(member) || values.has(member) || classes.has(member) || hasMoreValues)
        continue;
      throw new Error(`The native source of ${name} declares no "${member}" for ${platform}.`);
    }
  }

  function moduleOf(name: string): Foreign {
    const declaration = declared.get(name);
    if (!declaration) {
      if (!absent.has(name)) missing(`The ${platform} build has no native module ${name}.`);
      return undefined;
    }
    const parts = allParts[name] ?? {};
    refuseUndeclared(name, parts, declaration);
    const module = new NativeModule();
    module.__expo_module_name__ = name;
    for (const [member, shape] of declaration.functions) {
      module[member] = functionOf(`${name}.${member}`, shape, parts[member]);
    }
    for (const [member, inner] of declaration.classes) {
      const Ours = parts[member];
      module[member] = classOf(`${name}.${member}`, inner, isClass(Ours) ? Ours : undefined);
    }
    for (const [member, value] of Object.entries(parts)) {
      if (!(member in module)) module[member] = toApp(value);
    }
    return new Proxy(module, {
      get(target, member) {
        if (typeof member !== 'symbol' && !(member in target) && !OPTIONAL.has(member)) {
          const lacks = declaration.values.has(member)
            ? 'This phone has no'
            : `The ${platform} build has no`;
          missing(`${lacks} ${name}.${member}.`);
        }
        return target[member];
      },
    });
  }

  function find(name: string): Foreign {
    if (!modules.has(name)) modules.set(name, moduleOf(name));
    return modules.get(name);
  }
  global.expo.modules = new Proxy(run('({})'), {
    get: (target, name) => (typeof name === 'symbol' ? target[name] : find(name)),
    has: (_, name) => typeof name === 'string' && declared.has(name),
  });

  return {
    /** Sends an event of a native module to its listeners. */
    emit: (module: string, event: string, data?: unknown) =>
      engine.enter(() => find(module).emit(event, toApp(data))),
  };
}
