export interface Measurement {
  what: string;
  /** The measured value with its unit. It may also name another value for comparison. */
  result: string;
  aim: string;
  reached: boolean;
}

const MISSING_NUMBER = /NaN|Infinity|undefined/;

/**
 * Prints measurements. A missed aim is no failure, because computers differ. But if a result contains no
 * number, nothing was measured, and the test fails.
 */
export function report(title: string, measurements: readonly Measurement[]): void {
  const lines = measurements.map(
    ({ what, result, aim, reached }) => `  ${reached ? '✓' : '✗'} ${what}: ${result} (aim: ${aim})`,
  );
  process.stdout.write(`\n${title}\n${lines.join('\n')}\n`);
  const unmeasured = measurements.filter(({ result }) => MISSING_NUMBER.test(result));
  if (unmeasured.length > 0) {
    throw new Error(`Nothing was measured: ${unmeasured.map(({ what }) => what).join('; ')}`);
  }
}

/** NaN if there are no values, or if one of them is NaN. */
export const median = (values: readonly number[]): number =>
  values.some(Number.isNaN)
    ? Number.NaN
    : ([...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN);
