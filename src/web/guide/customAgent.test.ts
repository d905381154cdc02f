/*
 * Runs the guide's sample agent as a real script, so that readers are shown code that works. The
 * sample is written to a temporary folder once, each test starts it in a new process through
 * `call`, and the folder is removed after the last test.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { CUSTOM_AGENT_MINIMAL_SAMPLE } from '@/web/guide/customAgent';

const folder = mkdtempSync(join(tmpdir(), 'sample-agent-'));
const file = join(folder, 'my-agent.js');
writeFileSync(file, CUSTOM_AGENT_MINIMAL_SAMPLE);
afterAll(() => rmSync(folder, { recursive: true }));

function call(args: string[], input = '') {
  // Uses the Node.js that runs the tests, so the file needs no execute permission. `input` also
  // closes stdin, which the sample waits for before it answers.
  const { status, stdout, stderr } = spawnSync(process.execPath, [file, ...args], {
    input,
    encoding: 'utf8',
  });
  // The output ends with a line break, which leaves an empty last piece, and `JSON.parse('')`
  // would throw.
  const lines = stdout.split('\n').filter(Boolean);
  return { status, stderr, answers: lines.map((line) => JSON.parse(line)) };
}

test('the sample agent reports its capabilities', () => {
  const { status, answers } = call(['/caps']);
  expect(status).toBe(0);
  expect(answers).toEqual([
    expect.objectContaining({ mode: 'spawn', resume: true, models: [answers[0].defaultModel] }),
  ]);
});

test('the sample agent answers a message, and continues a given session', () => {
  // The spaces and the line break around the message must go, while the quotes and the Chinese
  // text must survive both pipes and the JSON.
  const first = call(['/run', '--workdir', folder], '  你好，"Atlas"\n');
  expect(first.status).toBe(0);
  const [delta, final] = first.answers;
  expect(delta).toEqual({ state: 'delta', text: 'You said: 你好，"Atlas"' });
  expect(final).toEqual({ state: 'final', agentSessionId: expect.any(String) });

  const next = call(['/run', '--resume', final.agentSessionId, '--workdir', folder], 'Go on');
  expect(next.answers.at(-1)).toEqual(final);
});

test('any other call fails with an error on stderr', () => {
  expect(call(['/stop'])).toEqual({ status: 1, stderr: expect.stringMatching(/\S/), answers: [] });
});
