/**
 * Whether an answer repeats every expected member with exactly the same value: the text "2" is not the
 * number 2.
 */
export function echoes<Expected extends object>(
  answer: unknown,
  expected: Expected,
): answer is Expected & Record<string, unknown> {
  if (typeof answer !== 'object' || answer === null) return false;
  return Object.entries(expected).every(([name, value]) => Reflect.get(answer, name) === value);
}
