import { expect, test } from 'vitest';
import { maskPhone } from './maskPhone';

test.each([
  ['+86 138 0013 8000', '+86 138****8000'],
  ['+861380013800', '+8613****3800'],
  ['12345678', '****5678'],
  ['123 4567', '1234567'],
  ['', '--'],
])('%j is shown as %s', (phone, masked) => {
  expect(maskPhone(phone)).toBe(masked);
});
