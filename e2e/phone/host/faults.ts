import type { Bundle } from './bundle';
import { componentsAround } from './places';
import type { Foreign } from './realm';
import type { ShadowNode } from './shadowTree';

export type Faults = ReturnType<typeof createFaults>;

/** A stack shows its first frames, and after them only frames of the app's own sources. */
const FIRST_FRAMES = 5;
const MOST_FRAMES = 15;
/** Log entries below this level are no faults. */
const WARNING = 2;
const LAST_LINES = 5;

/** Collects errors that a person would have seen as a crash, and warnings that developers have to fix. */
export function createFaults(bundle: Bundle) {
  const faults = new Map<string, () => string>();
  /** The lines of the app's log, with the stack of a logged error. */
  const log = new Map<string, string | undefined>();
  let loggedStack: string | undefined;
  /** Attempts to use a function that the engine doesn't have, by name and place. */
  const misses = new Map<string, { name: string; stack: string }>();

  /** Returns the attempts of the app's own code. Libraries may only check whether a function exists. */
  function reportMisses(): string[] {
    const uses = [...misses.values()].map(({ name, stack }) => ({ name, place: readable(stack) }));
    misses.clear();
    return uses
      .filter(({ place }) => / src\/.*$/m.test(place.split('\n')[0] ?? ''))
      .map(({ name, place }) => `No phone's engine has ${name}.\n${place}`);
  }

  /** Converts the frames of the bundle in a stack to places in the sources. */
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
      .filter((frame, index) => index < FIRST_FRAMES || / src\//.test(frame))
      .slice(0, MOST_FRAMES)
      .join('\n');
  }

  let hasCrashed = false;
  /** Returns all faults and forgets them. */
  function take(): string[] {
    const found = [...reportMisses(), ...[...faults.values()].map((tell) => tell())];
    faults.clear();
    hasCrashed = false;
    return found;
  }

  return {
    take,
    /** Throws if the app has crashed, because a person could not continue either. */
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
      // Each fault is reported once. Its stack is converted only when the fault is read, because converting
      // takes a second.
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
    /** Adds a fault of a view. */
    addView(text: string, node: ShadowNode) {
      faults.set(text, () => `${text}\n${componentsAround(node, bundle)}`);
    },
    /**
     * Called when the app is about to log these values. `logged` then gets them as one text, without a stack.
     */
    logging(values: Foreign[]) {
      loggedStack = values.find((value) => value?.stack)?.stack;
    },
    logged(text: string, level: number) {
      if (level < WARNING) return;
      log.delete(text);
      log.set(text, loggedStack);
    },
    /** The last lines of the app's log, which may show a reason. */
    lastLogLines: () =>
      [...log]
        .slice(-LAST_LINES)
        .map(([text, stack]) => `${text.slice(0, 300)}\n${stack ? readable(stack) : ''}`.trimEnd())
        .join('\n'),
  };
}
