import type { Bundle } from './bundle';
import { componentsAround } from './places';
import type { Foreign } from './realm';
import type { ShadowNode } from './shadowTree';

export type Faults = ReturnType<typeof createFaults>;

const NEAREST = 5;
const MOST = 15;
/** Below this level the log tells of no fault. */
const WARNING = 2;
const LAST_LINES = 5;

/** What a person would have seen as a crash, and what a developer must not leave in. */
export function createFaults(bundle: Bundle) {
  const faults = new Map<string, () => string>();
  /** What the app has written to its log, and the place of an error in it. */
  const log = new Map<string, string | undefined>();
  let loggedStack: string | undefined;
  /** Who has looked for what the engine lacks, by name and place. */
  const misses = new Map<string, { name: string; stack: string }>();

  /** A library may well ask whether something is there. The app's own code means to use it. */
  function tellMisses(): string[] {
    const told = [...misses.values()].map(({ name, stack }) => ({ name, way: readable(stack) }));
    misses.clear();
    return told
      .filter(({ way }) => / src\/.*$/m.test(way.split('\n')[0] ?? ''))
      .map(({ name, way }) => `No phone's engine has ${name}.\n${way}`);
  }

  /** The frames in the bundle as places in the sources: where it was thrown, and the way there. */
  function readable(stack: string): string {
    const frames = stack
      .split('\n')
      .filter((line) => line.includes(bundle.name))
      .map((line) =>
        line.replace(
          /\(?[^\s(]*?:(\d+):(\d+)\)?$/,
          (place, row, column) => bundle.sourceOf(Number(row), Number(column)) ?? place,
        ),
      );
    return frames
      .filter((frame, index) => index < NEAREST || / src\//.test(frame))
      .slice(0, MOST)
      .join('\n');
  }

  let hasCrashed = false;
  function take(): string[] {
    const found = [...tellMisses(), ...[...faults.values()].map((tell) => tell())];
    faults.clear();
    hasCrashed = false;
    return found;
  }

  return {
    take,
    /** A person's phone would have shown no more than this. */
    throwCrash() {
      if (hasCrashed) throw new Error(take().join('\n\n'));
    },
    crash(what: string, error: Foreign) {
      hasCrashed = true;
      this.add(what, error);
    },
    add(what: string, error: Foreign) {
      const text = `${what}: ${error?.message ?? error}`;
      const { stack = '', componentStack = '' } = error ?? {};
      // Told once, and made readable only when somebody reads it: that takes a second.
      faults.set(text, () =>
        [text, readable(`${stack}`), componentStack && `in\n${readable(componentStack)}`]
          .filter(Boolean)
          .join('\n'),
      );
    },
    missed(name: string, stack: string) {
      const caller = stack.split('\n').find((line) => line.includes(bundle.name));
      if (caller) misses.set(`${name}${caller}`, { name, stack });
    },
    /** Something wrong with a view. */
    addView(text: string, node: ShadowNode) {
      faults.set(text, () => `${text}\n${componentsAround(node, bundle)}`);
    },
    /** The app is about to log these values. */
    logging(values: Foreign[]) {
      loggedStack = values.find((value) => value?.stack)?.stack;
    },
    logged(text: string, level: number) {
      if (level < WARNING) return;
      log.delete(text);
      log.set(text, loggedStack);
    },
    /** The end of the app's own log, for whoever looks for a reason. */
    tellLog: () =>
      [...log]
        .slice(-LAST_LINES)
        .map(([text, stack]) => `${text.slice(0, 300)}\n${stack ? readable(stack) : ''}`.trimEnd())
        .join('\n'),
  };
}
