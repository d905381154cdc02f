import { performance } from 'node:perf_hooks';
import type { Faults } from './faults';
import { createRealm, type Foreign, type Opaque } from './realm';

export type Engine = ReturnType<typeof createEngine>;

/** The script engine with the functions that React Native adds in C++: timers, log and error reports. */
export function createEngine(faults: Faults) {
  const realm = createRealm(
    (error) => faults.crash('Refused', error),
    (name) => faults.missed(name, realm.run('new Error().stack')),
  );
  const { global, toApp } = realm;
  const modules = new Map<string, () => Foreign>();
  const timers = new Map<number, NodeJS.Timeout>();
  let lastTimer = 0;
  let areTimersPaused = false;
  /** The timers that have become due during a pause, the earliest first. */
  const overdue = new Map<number, () => void>();
  let ended = false;

  /**
   * Calls a function of the app. On a real phone, an uncaught error would close the app, so it is
   * recorded as a crash.
   */
  function enter(call: () => unknown): void {
    if (ended) return;
    try {
      call();
    } catch (error) {
      faults.crash('An uncaught error', error);
    }
  }

  function plan(callback: Foreign, delay: unknown, args: Foreign[], repeats: boolean): number {
    const id = ++lastTimer;
    // After the app has ended, new timers are ignored. Otherwise the app would keep running.
    if (ended) return id;
    const ms = Number(delay) || 0;
    const start = (wait: number) => timers.set(id, setTimeout(run, wait));
    function run() {
      if (areTimersPaused) return void overdue.set(id, () => start(0));
      if (repeats) start(ms);
      else timers.delete(id);
      enter(() => callback(...args));
    }
    start(ms);
    return id;
  }
  function cancel(id: number) {
    clearTimeout(timers.get(id));
    timers.delete(id);
    overdue.delete(id);
  }

  const frame = (callback: Foreign) => plan(() => callback(performance.now()), 16, [], false);

  const functions = {
    setTimeout: (callback: Foreign, ms: unknown, ...args: Foreign[]) =>
      plan(callback, ms, args, false),
    setInterval: (callback: Foreign, ms: unknown, ...args: Foreign[]) =>
      plan(callback, ms, args, true),
    clearTimeout: cancel,
    clearInterval: cancel,
    requestAnimationFrame: frame,
    cancelAnimationFrame: cancel,
    atob,
    btoa,
    nativePerformanceNow: () => performance.now(),
    nativeLoggingHook: (text: string, level: number) => faults.logged(text, level),
    RN$registerCallableModule: (name: string, make: () => Foreign) => {
      let module: Foreign;
      modules.set(name, () => {
        module ??= make();
        return module;
      });
    },
    RN$registerExceptionListener: () => {},
    RN$isRuntimeReady: () => true,
    RN$handleException: (error: Foreign, isFatal: boolean, isNew = true) => {
      // `isNew` is false for an error that the app has only logged.
      if (isNew) faults.crash(isFatal ? 'An uncaught error' : 'A crash screen', error);
      return true;
    },
    RN$LegacyInterop_UIManager_getConstants: () => ({}),
    RN$LegacyInterop_UIManager_getConstantsForViewManager: () => null,
    RN$LegacyInterop_UIManager_getDefaultEventTypes: () => ({}),
  };
  for (const [name, value] of Object.entries(functions)) global[name] = toApp(value);
  global.global = global;
  // React Native's console passes only text to the system. To get the logged errors with their stacks,
  // `warn` and `error` are wrapped.
  let console: Foreign;
  Object.defineProperty(global, 'console', {
    configurable: true,
    get: () => console,
    set(made: Foreign) {
      console = made;
      for (const name of ['warn', 'error']) {
        const write = made[name];
        made[name] = toApp((...values: Foreign[]) => {
          faults.logging(values);
          write(...values);
        });
      }
    },
  });
  global.RN$Bridgeless = true;
  global.RN$useAlwaysAvailableJSErrorHandling = true;
  realm.run(`globalThis.HermesInternal = { hasPromise: () => true, getRuntimeProperties: () => ({}) };
    globalThis.TextEncoder = class TextEncoder {
      get encoding() { return 'utf-8'; }
    }`);
  global.TextEncoder.prototype.encode = toApp((text = '') => new TextEncoder().encode(`${text}`));

  return {
    ...realm,
    enter,
    /** A module that the app has registered for calls from the system. */
    module: (name: string): Foreign => {
      const find = modules.get(name);
      if (!find) throw new Error(`The app has registered no module ${name}.`);
      return find();
    },
    /** Sends an event of the system to the app. */
    emit: (name: string, data?: unknown) =>
      enter(() => modules.get('RCTDeviceEventEmitter')?.().emit(name, toApp(data))),
    /** Sends an event on a native object that the app holds. */
    emitOn: (thing: Opaque, name: string, data?: unknown) =>
      enter(() => toApp(thing).emit(name, toApp(data))),
    /**
     * While Android pauses an app, the app still gets events and answers, but no timer runs. When the app returns,
     * each overdue timer runs once. (Timers would go on during a "headless task", but the app has none.)
     */
    pauseTimers(isPaused: boolean) {
      areTimersPaused = isPaused;
      if (isPaused) return;
      for (const startAgain of overdue.values()) startAgain();
      overdue.clear();
    },
    hasEnded: () => ended,
    end() {
      ended = true;
      for (const timer of timers.values()) clearTimeout(timer);
      timers.clear();
      overdue.clear();
    },
  };
}
