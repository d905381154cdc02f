/** What goes wrong with a request that would otherwise succeed. */
export type Fault =
  /**
   * The request is refused without any effect. `text` replaces the whole body of an HTTP answer, `payload` is
   * part of a machine's refusal.
   */
  | { type: 'refuse'; status?: number; error?: string; text?: string; payload?: object }
  /** An HTTP request is redirected to its own address. A client that follows the redirect succeeds. */
  | { type: 'redirect' }
  /** The request is neither carried out nor answered. */
  | { type: 'hang' }
  /** The request is carried out after this many milliseconds. */
  | { type: 'wait'; ms: number }
  /** The request arrives twice. */
  | { type: 'repeat' }
  /** The request is carried out, but the answer is lost, or replaced by this failure. */
  | { type: 'loseAnswer'; status?: number }
  /** The request is carried out, and these fields replace those of the answer. */
  | { type: 'alter'; answer: Record<string, unknown> };

interface PlannedFault {
  target: string;
  fault: Fault;
  times: number;
}

/**
 * The faults that tests have planned. A target is the name of a request in the log, such as "chat.enqueue". A
 * star in a target stands for any text: "GET /rooms/*". A target without a star is used first.
 */
export class Faults {
  private planned: PlannedFault[] = [];

  plan(target: string, fault: Fault, times = 1): void {
    this.planned.push({ target, fault, times });
  }

  /** Returns the fault for this request, and counts it as used. */
  consume(name: string): Fault | undefined {
    const next =
      this.planned.find(({ target }) => target === name) ??
      this.planned.find(({ target }) => matchesName(target, name));
    if (!next) return undefined;
    next.times -= 1;
    if (next.times <= 0) this.planned = this.planned.filter((planned) => planned !== next);
    return next.fault;
  }

  clear(): void {
    this.planned = [];
  }
}

export function matchesName(pattern: string, name: string): boolean {
  const [first = '', ...rest] = pattern.split('*');
  if (rest.length === 0) return name === pattern;
  if (!name.startsWith(first)) return false;
  let from = first.length;
  const last = rest.pop() ?? '';
  for (const part of rest) {
    const found = name.indexOf(part, from);
    if (found < 0) return false;
    from = found + part.length;
  }
  return name.length - last.length >= from && name.endsWith(last);
}
