import { expect, test, vi } from 'vitest';
import { isForReconnecting, voiceDisabledReason } from './composerReasons';
import { pastedFiles } from './pastedFiles';

const connected = {
  isEditingQueued: false,
  machineOffline: false,
  relayState: 'connected',
  feedback: 'hidden',
} as const;
const lost = { relayState: 'disconnected' } as const;

test.each([
  [{}, undefined],
  [{ ...lost, feedback: 'network_offline' }, 'relay_network_offline_draft'],
  [{ ...lost, feedback: 'hidden' }, 'relay_disconnected_retry'],
  [{ ...lost, machineOffline: true }, 'machine_offline_error'],
  [{ isEditingQueued: true, machineOffline: true }, 'msg_editing_queued'],
] as const)('with %j the microphone says %s', (obstacles, reason) => {
  expect(voiceDisabledReason({ ...connected, ...obstacles })).toBe(reason);
});

test.each([
  ['disconnected', false, true],
  ['reconnecting', false, true],
  ['disconnected', true, false],
  ['network_offline', false, false],
  ['hidden', false, false],
] as const)(
  'while the relay is %s, with something to send: %s, the send button reconnects: %s',
  (...row) => {
    const [feedback, canSend, expected] = row;
    expect(isForReconnecting(canSend, feedback)).toBe(expected);
  },
);

test('a paste brings pictures and other files, but not the picture of a copied table', async () => {
  vi.stubGlobal('URL', { createObjectURL: () => 'blob:1' });
  const item = (file: File) => ({ kind: 'file', type: file.type, getAsFile: () => file });
  const files = [
    new File(['x'], 'image.png', { type: 'image/png' }),
    new File(['ab'], '报告.pdf', { type: 'application/pdf' }),
  ];
  const paste = (types: string[]) =>
    pastedFiles({ types, items: files.map(item) } as unknown as DataTransfer);
  const [picture, report] = paste(['Files']);
  expect(picture).toMatchObject({ uri: 'blob:1', mimeType: 'image/png', size: 1 });
  expect(report).toMatchObject({ name: '报告.pdf', size: 2 });
  expect(await report?.readBytes?.()).toEqual(new Uint8Array([97, 98]));
  expect(paste(['text/plain', 'text/html', 'Files'])).toEqual([]);
  vi.unstubAllGlobals();
});
