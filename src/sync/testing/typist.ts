import fc from 'fast-check';

/** A composer as somebody at its keyboard meets it. */
export interface TypedField {
  text(): string;
  /** The field reports this text after a key. */
  change(text: string): void;
  enter(): unknown;
  /** Lets time pass, for the app and for the service. */
  pass(ms: number): Promise<unknown>;
  /** The app says that something could not be sent: whoever sees that stops typing. */
  hasRefused(): boolean;
}

interface Line {
  text: string;
  /** Before each key, and before Enter. */
  pauses: number[];
}

/** Words that begin or repeat each other show what is guessed from letters. */
const word = fc.constantFrom('ok', 'okra', 'o', 'yes', 'see', 'see you', '好', '好的', '1');

export const lines: fc.Arbitrary<Line[]> = fc.array(
  fc.record({
    text: fc.array(word, { minLength: 1, maxLength: 3 }).map((words) => words.join(' ')),
    pauses: fc.array(fc.integer({ min: 30, max: 2000 }), { minLength: 1, maxLength: 4 }),
  }),
  { minLength: 2, maxLength: 6 },
);

/** Types the lines without waiting for anything, each with Enter. Gives those that were entered. */
export async function typeLines(field: TypedField, toType: readonly Line[]): Promise<string[]> {
  const entered: string[] = [];
  for (const { text, pauses } of toType) {
    const keys = [...text, 'Enter'];
    for (const [at, key] of keys.entries()) {
      await field.pass(pauses[at % pauses.length] ?? 0);
      if (field.hasRefused()) return entered;
      if (key === 'Enter') void field.enter();
      else field.change(field.text() + key);
    }
    entered.push(text);
  }
  return entered;
}
