import type { Bundle } from './bundle';
import { componentsAround } from './places';
import type { Foreign } from './realm';
import type { ShadowNode } from './shadowTree';

export type Faults = ReturnType<typeof createFaults>;

const STACK_LINES = 12;

/** What a person would have seen as a crash, and what a developer must not leave in. */
export function createFaults(bundle: Bundle) {
  const faults = new Map<string, () => string>();
  const lines: string[] = [];

  /** Each frame in the bundle as a place in the sources. */
  const readable = (stack: string) =>
    stack
      .split('\n')
      .filter((line) => line.includes(bundle.name))
      .slice(0, STACK_LINES)
      .map((line) =>
        line.replace(
          /\(?[^\s(]*?:(\d+):(\d+)\)?$/,
          (place, row, column) => bundle.sourceOf(Number(row), Number(column)) ?? place,
        ),
      )
      .join('\n');

  return {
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
    /** Something wrong with a view. */
    addView(text: string, node: ShadowNode) {
      faults.set(text, () => `${text}\n${componentsAround(node, bundle)}`);
    },
    /** The app's own log, to help whoever looks for the reason. */
    log(text: string, level: number) {
      if (level >= 2) lines.push(text);
    },
    take(): string[] {
      const found = [...faults.values()].map((tell) => tell());
      faults.clear();
      return found;
    },
    lines,
  };
}
