import { expect, test } from 'vitest';
import { voiceSocketUrl } from './voiceSocketUrl';

test.each([
  ['https://example.com/some/path', 'wss://example.com/api'],
  ['http://localhost:3000', 'ws://localhost:3000'],
  ['http://127.0.0.1:3000', 'ws://127.0.0.1:3000'],
  ['http://192.168.1.7:3000', 'ws://192.168.1.7:3000/api'],
])('the voice sockets of %s lie below %s', (serverUrl, base) => {
  expect(voiceSocketUrl('/voice/asr', 'a+b/c&d=', serverUrl)).toBe(
    `${base}/voice/asr?token=a%2Bb%2Fc%26d%3D`,
  );
});
