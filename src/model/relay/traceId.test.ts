import { expect, it } from 'vitest';
import { generateTraceId } from '@/model/relay/traceId';

it('a trace id always has sixteen lower-case hexadecimal digits', () => {
  const draws = [0, 0.999999, 0.65];
  let next = 0;
  expect(generateTraceId(() => draws[next++ % 3] ?? 0)).toBe('0fa0fa0fa0fa0fa0');
  expect(generateTraceId()).toMatch(/^[0-9a-f]{16}$/);
});
