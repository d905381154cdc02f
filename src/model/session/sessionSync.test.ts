import { expect, it } from 'vitest';
import {
  getMissingSessionSyncCapabilities,
  hasRequiredSessionSyncCapabilities,
  isSessionTitleSource,
  SESSION_SYNC_ADDITIVE_CAPABILITIES,
  SESSION_SYNC_ADVERTISED_CAPABILITIES,
  SESSION_SYNC_REQUIRED_CAPABILITIES,
  serializeFsTransferManifest,
} from '@/model/session/sessionSync';

it('lists the capabilities that a machine does not have', () => {
  const required = [...SESSION_SYNC_REQUIRED_CAPABILITIES];
  expect(getMissingSessionSyncCapabilities(undefined)).toEqual(required);
  expect(getMissingSessionSyncCapabilities(SESSION_SYNC_ADDITIVE_CAPABILITIES)).toEqual(required);
  expect(getMissingSessionSyncCapabilities(required.slice(2).reverse())).toEqual(
    required.slice(0, 2),
  );
  expect(hasRequiredSessionSyncCapabilities(SESSION_SYNC_ADVERTISED_CAPABILITIES)).toBe(true);
});

it.each([
  ['agent_native', true],
  ['Agent_native', false],
  ['toString', false],
  ['', false],
  [1, false],
])('whether %j is the source of a title: %s', (value, expected) => {
  expect(isSessionTitleSource(value)).toBe(expected);
});

it('creates the same manifest for a folder, whatever the order of its files', () => {
  const entries = [
    { relativePath: 'src/b.ts', size: 1000000, sha256: 'AB'.repeat(32) },
    { relativePath: 'a.txt', size: 0, sha256: 'cd'.repeat(32) },
  ];
  const given = [...entries];
  const lines = serializeFsTransferManifest(entries).split('\n');
  expect(lines.map((line) => line.split('\0'))).toEqual([
    ['a.txt', '0', 'cd'.repeat(32)],
    ['src/b.ts', '1000000', 'ab'.repeat(32)],
  ]);
  expect(entries).toEqual(given);
  expect(serializeFsTransferManifest([])).toBe('');
});
