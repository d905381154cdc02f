/*
 * Pins the source scan by example: one text must pass whole, a table of samples must each raise
 * one kind of issue, and near misses must raise none.
 */
import { expect, it } from 'vitest';
import { scanAdapterSubmissionSource } from '@/model/agent/adapterSubmission';

it('finds no issue in a harmless adapter, and counts its bytes', () => {
  // The tab and line breaks are allowed control characters, and the quoted slash is no path
  // because nothing follows it before the closing quote.
  const source =
    "\texport const name = '你好';\nconst parts = text.split('/');\nimport './x.mjs';\n";
  // The two Chinese characters take six bytes in UTF-8, so counting `source.length` instead would
  // fail here.
  expect(scanAdapterSubmissionSource(source)).toEqual({
    ok: true,
    byteSize: new TextEncoder().encode(source).length,
    issues: [],
  });
});

// The secrets are put together at run time. Otherwise, tools that look for leaked secrets would report them.
const word = (...parts: string[]) => parts.join('');

// Several samples have exactly the shortest length that matches, such as `'a1'.repeat(10)` with
// its 20 characters, so raising a minimum fails here.
it.each([
  ['binary_content', 'a\0b'],
  ['credential_material', word('-----BEGIN ', 'PRIVATE KEY-----')],
  ['credential_material', word('sk', '-proj-', 'abcdefgh1234')],
  ['credential_material', word('gh', 'p_', 'a1'.repeat(10))],
  ['credential_material', word('AK', 'IA', 'ABCDEFGH12345678')],
  ['credential_material', 'authorization: bearer abcdefgh1234'],
  ['credential_material', 'const apiKey = "12345678"'],
  ['environment_value', "process.env.HOME = 'x'"],
  ['environment_value', "process.env['TOKEN'] = 'x'"],
  ['environment_value', 'spawn(cmd, { env: { MODE: "fast" } })'],
  ['absolute_path', 'open("/Users/li/a")'],
  ['absolute_path', 'open("C:\\\\work")'],
  ['absolute_path', 'open("\\\\\\\\server\\\\share")'],
  ['private_content', 'ask li@example.com'],
  ['private_content', 'connect(172.20.0.1)'],
  ['private_content', 'https://build.corp:8080'],
  ['private_content', '// 公司机密'],
])('reports %s for %j', (issue, source) => {
  // Comparing the whole list also fails a sample that sets off a second kind.
  expect(scanAdapterSubmissionSource(source).issues).toEqual([issue]);
});

// Each sample just misses a pattern: a comparison instead of an assignment, a second slash after
// the first, and 32 where the private range ends at 31.
it.each([
  "if (process.env.MODE === 'fast') run();",
  'fetch("//cdn.example.com/a")',
  'const version = "172.32.0.1";',
])('finds no issue in %j', (source) => {
  expect(scanAdapterSubmissionSource(source).issues).toEqual([]);
});
