import type { Engine } from '../engine';
import type { Faults } from '../faults';
import type { Foreign } from '../realm';

export type Parts = Record<string, Record<string, unknown>>;

/** The native modules of React Native, and of libraries that are built in the same way. */
export function installReactModules(
  platform: string,
  { global, toApp, errorToApp, run }: Engine,
  faults: Faults,
  parts: Parts,
  absent: Set<string>,
) {
  const modules = new Map<string, Foreign>();

  /** An object that reports a fault whenever the app reads a missing member. */
  function strict(name: string, members: Record<string, unknown>): Foreign {
    return new Proxy(toApp(members), {
      get(target, member) {
        if (typeof member !== 'symbol' && !(member in target)) {
          const text = `On ${platform} this phone has no ${name}.${member}.`;
          faults.add('Missing', errorToApp(new Error(text)));
        }
        return target[member];
      },
    });
  }

  function find(name: string): Foreign {
    if (!modules.has(name)) {
      const members = parts[name];
      if (!members && !absent.has(name)) {
        const text = `The ${platform} build has no native module ${name}.`;
        faults.add('Missing', errorToApp(new Error(text)));
      }
      modules.set(name, members ? strict(name, members) : null);
    }
    return modules.get(name);
  }

  global.__turboModuleProxy = toApp(find);
  global.nativeModuleProxy = new Proxy(run('({})'), {
    get: (target, name) => (typeof name === 'symbol' ? target[name] : find(name)),
  });
  return { strict };
}
