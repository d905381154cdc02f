import type { Engine } from '../engine';
import type { Declared } from './nativeSources';

/** The classes that Expo adds to the engine in C++. */
const CORE = `
  const listeners = new WeakMap();
  const of = (emitter, name) => {
    if (!listeners.has(emitter)) listeners.set(emitter, new Map());
    const all = listeners.get(emitter);
    if (!all.has(name)) all.set(name, new Set());
    return all.get(name);
  };
  class EventEmitter {
    constructor(emitter) { if (emitter instanceof EventEmitter) return emitter; }
    addListener(name, listener) {
      of(this, name).add(listener);
      if (of(this, name).size === 1) this.startObserving?.(name);
      return { remove: () => this.removeListener(name, listener) };
    }
    removeListener(name, listener) {
      if (of(this, name).delete(listener) && of(this, name).size === 0) this.stopObserving?.(name);
    }
    removeAllListeners(name) { of(this, name).clear(); }
    listenerCount(name) { return of(this, name).size; }
    emit(name, ...args) {
      for (const listener of [...of(this, name)]) {
        try { listener.apply(this, args); } catch (error) { RN$handleException(error, false); }
      }
    }
  }
  class NativeModule extends EventEmitter {}
  class SharedObject extends EventEmitter { release() {} }
  class SharedRef extends SharedObject {}
  globalThis.expo = { EventEmitter, NativeModule, SharedObject, SharedRef };
`;

/** Adds the classes on which all Expo modules build, and a function that lists what a native view accepts. */
export function installExpoCore({ global, run, toApp }: Engine, declared: Map<string, Declared>) {
  run(`{${CORE}}`);
  global.expo.getViewConfig = toApp((module: string, view?: string) => {
    const views = declared.get(module)?.views;
    const found = view ? views?.get(view) : views?.values().next().value;
    if (!found) return null;
    const all = (names: Set<string>, value: (name: string) => unknown) =>
      Object.fromEntries([...names].map((name) => [name, value(name)]));
    return {
      validAttributes: all(found.props, () => true),
      directEventTypes: Object.fromEntries(
        [...found.events].map((name) => [name.replace(/^on/, 'top'), { registrationName: name }]),
      ),
    };
  });
}
