/**
 * Shown in place of a value that is nested too deeply. Nobody could read such a value, and recursive
 * functions would fail with it.
 */
export const TOO_DEEP = 'vantorel:too-deep';

const MOST_LEVELS = 100;

function isDeeper(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((member) => isDeeper(member, levels - 1));
}

export const boundedDepth = (value: unknown): unknown =>
  isDeeper(value, MOST_LEVELS) ? TOO_DEEP : value;
