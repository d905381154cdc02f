import { expect, test } from 'vitest';
import { parseDesktopMachineConnectionInput } from './machineCode';

const TOKEN = 't'.repeat(43);

test.each([
  [' vt-abcd-efgh-ijkl\n', 'pair'],
  ['pair: vt-abcd-efgh-ijkl', 'pair'],
  [`share:${TOKEN}`, 'share'],
  [`http://localhost:8081/machine-invites/${TOKEN}`, 'share'],
  ['PAIR:vt-abcd-efgh-ijkl', 'refused'],
  ['vt-ABCD-efgh-ijkl', 'refused'],
  ['vt-abcd-efgh-ijk', 'refused'],
  [`share: ${TOKEN}`, 'refused'],
  [`share:${TOKEN}t`, 'refused'],
  [`http://localhost:8081/machine-invites/${TOKEN}/`, 'refused'],
  ['auth-a_B-9', 'refused'],
  ['http://localhost:8081/spaces/r1', 'refused'],
  ['', 'refused'],
])('on a desktop %j is %s', (line, kind) => {
  expect(parseDesktopMachineConnectionInput(line).kind).toBe(kind);
});
