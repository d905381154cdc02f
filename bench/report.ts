export interface Measurement {
  what: string;
  /** With its unit, and beside it what it is compared with. */
  result: string;
  aim: string;
  reached: boolean;
}

/** Prints measurements. A missed aim is shown and fails nothing: computers differ. */
export function report(title: string, measurements: readonly Measurement[]): void {
  const lines = measurements.map(
    ({ what, result, aim, reached }) => `  ${reached ? '✓' : '✗'} ${what}: ${result} (aim: ${aim})`,
  );
  process.stdout.write(`\n${title}\n${lines.join('\n')}\n`);
}

export const median = (values: readonly number[]): number =>
  [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
