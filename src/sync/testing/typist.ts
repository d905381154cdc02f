import fc from 'fast-check';
import type { TestPhone } from '@/sync/testing/testPhone';
import { TIME_STEPS } from '@/sync/testing/timeSteps';

/** A composer in which the test types like a person. */
export interface TypedField {
  text(): string;
  /** Called after each key with the new text. */
  change(text: string): void;
  enter(): unknown;
  /** Lets time pass, for the app and for the service. */
  pass(ms: number): Promise<unknown>;
  /** Whether the app shows that something could not be sent. The person then stops typing. */
  hasRefused(): boolean;
  /** Interrupts the person between two keys. */
  interrupt?(interruption: Interruption): Promise<unknown>;
}

const INTERRUPTIONS = [
  'leave',
  'signOut',
  'lendPhone',
  'restart',
  /** Restarts the app in a version that rebuilds the synced data. */
  'update',
  'setClock',
  'sleepLong',
] as const;

export interface Interruption {
  what: (typeof INTERRUPTIONS)[number];
  /** A random number for the details. */
  pick: number;
  /** How long the person is away. */
  awayMs: number;
  /** How many of the last writes to the key-value store a restart undoes. */
  lostWrites: number;
}

/** Whether what was typed before may be missing afterwards, or may be sent once more. */
export const losesWrites = ({ what, lostWrites }: Interruption): boolean =>
  what === 'restart' && lostWrites > 0;

interface Line {
  text: string;
  /** The pauses before the keys and before Enter, in milliseconds. In a longer line they are repeated. */
  pauses: number[];
  interruption: Interruption & { beforeKey: number };
}

/** Some words contain others. This finds faults in code that recognises a message only by its text. */
const word = fc.constantFrom('ok', 'okra', 'o', 'yes', 'see', 'see you', '好', '好的', '1');

const interruption = fc.record({
  what: fc.constantFrom(...INTERRUPTIONS),
  pick: fc.nat(99),
  awayMs: fc.constantFrom(0, 500, 5000, 30_000),
  lostWrites: fc.oneof(fc.constant(0), fc.nat(30)),
  beforeKey: fc.nat(30),
});

export const lines: fc.Arbitrary<Line[]> = fc.array(
  fc.record({
    text: fc.array(word, { minLength: 1, maxLength: 3 }).map((words) => words.join(' ')),
    pauses: fc.array(fc.integer({ min: 30, max: 2000 }), { minLength: 1, maxLength: 4 }),
    interruption,
  }),
  { minLength: 2, maxLength: 6 },
);

/** Types the lines, each with Enter, without waiting for the app. Returns the lines that were sent. */
export async function typeLines(field: TypedField, toType: readonly Line[]): Promise<string[]> {
  const entered: string[] = [];
  for (const { text, pauses, interruption } of toType) {
    const keys = [...text, 'Enter'];
    for (const [at, key] of keys.entries()) {
      await field.pass(pauses[at % pauses.length] ?? 0);
      // `beforeKey` is often beyond the end of the line, so many lines are written without an interruption.
      if (at === interruption.beforeKey) await field.interrupt?.(interruption);
      if (field.hasRefused()) return entered;
      if (key === 'Enter') void field.enter();
      else field.change(field.text() + key);
    }
    entered.push(text);
  }
  return entered;
}

const ANOTHER_PERSON = '+8613900000777';

/** Whether only the device's time changes, so that the person can go on writing. */
export const isTimeStep = (what: Interruption['what']) => what in TIME_STEPS;

/** Interrupts a person who is writing in a screen, and then opens the screen again. */
export async function interruptOnPhone(
  phone: TestPhone,
  interruption: Interruption,
  screen: { close(): void; open(): Promise<unknown> },
): Promise<void> {
  const { what, pick, awayMs, lostWrites } = interruption;
  if (what === 'setClock' || what === 'sleepLong') return TIME_STEPS[what](phone, pick);
  if (losesWrites(interruption)) phone.restoreDocuments(phone.earlierDocuments.at(-lostWrites));
  if (what === 'update') await phone.app.db.setSyncCacheVersion('older');
  if (what === 'restart' || what === 'update') await phone.launch();
  else if (what === 'leave') screen.close();
  else {
    const signedOut = phone.signOut();
    screen.close();
    await signedOut;
    if (what === 'lendPhone') {
      await phone.signIn(ANOTHER_PERSON);
      await phone.pass(awayMs);
      await phone.signOut();
    }
  }
  await phone.pass(awayMs);
  if (what === 'signOut' || what === 'lendPhone') await phone.signIn();
  await phone.idle();
  await screen.open();
  await phone.idle();
}
