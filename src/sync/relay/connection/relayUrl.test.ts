import { expect, test } from 'vitest';
import { SESSION_SYNC_REQUIRED_CAPABILITIES } from '@/model/session/sessionSync';
import {
  buildRelayClientUrl,
  buildRelayUrl,
  getRelayWsBase,
  nativeBuildNumber,
} from '@/sync/relay/connection/relayUrl';

test.each([
  ['https://vantorel.example:8443/api?x#y', 'wss://vantorel.example:8443'],
  ['wss://vantorel.example', 'wss://vantorel.example'],
  ['http://localhost:4100/', 'ws://localhost:4100'],
])('%s has its relay at %s', (serverUrl, base) => {
  expect(getRelayWsBase(serverUrl)).toBe(base);
});

test("the socket's address has protocol, capabilities and build in a fixed order", () => {
  const [path, query] = buildRelayClientUrl().split('?');
  expect(path).toBe('wss://vantorel.example/relay/client');
  expect(query).toBe(
    `syncProtocol=2&dataEpoch=2&syncCapabilities=${SESSION_SYNC_REQUIRED_CAPABILITIES.join('%2C')}` +
      '&appBuild=0&platform=web&deliveryVersion=1.0.0',
  );
  expect(buildRelayUrl('a/b')).toContain('/relay/a%2Fb?syncProtocol=2');
});

test.each([
  ['51', 51],
  ['0', 0],
  ['-1', 0],
  ['1.5', 0],
  ['beta', 0],
  ['', 0],
  [null, 0],
])('the build version %j counts as %i', (version, build) => {
  expect(nativeBuildNumber(version)).toBe(build);
});
