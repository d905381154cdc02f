import { expect, test } from 'vitest';
import { crashDiagnostics } from './crashDiagnostics';

test('the diagnostics contain the details of the crash, and "unknown" in place of a missing detail', () => {
  const error = Object.assign(new TypeError('No such room'), { stack: 'TypeError\n  at Room' });
  const build = { version: '1.2.0', deliveryVersion: ' 1.2.0.4 ', otaSuffix: '' };
  expect(crashDiagnostics(error, '\n    at Room\n    at Stack\n', build)).toBe(
    `Vantorel crash diagnostics
name: TypeError
message: No such room
shellVersion: 1.2.0
deliveryVersion: 1.2.0.4
otaSuffix: unknown

componentStack:
at Room
    at Stack

stack:
TypeError
  at Room`,
  );
});

test('the diagnostics have all their lines even when nothing is known', () => {
  const text = crashDiagnostics(null, '', { version: '', deliveryVersion: '', otaSuffix: '' });
  expect(text.split('\n')).toEqual([
    'Vantorel crash diagnostics',
    'name: Error',
    'message: Unknown error',
    'shellVersion: unknown',
    'deliveryVersion: unknown',
    'otaSuffix: unknown',
    '',
    'componentStack:',
    '(empty)',
    '',
    'stack:',
    '(empty)',
  ]);
});
