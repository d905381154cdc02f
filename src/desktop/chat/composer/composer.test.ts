/*
 * Checks which obstacle wins when several prevent dictation, and when the send button turns into
 * one that reconnects. The rules are plain functions, so no component is drawn.
 */
import { expect, test } from 'vitest';
import { isReconnectButton, voiceDisabledReason } from './composerReasons';

/**
 * The state in which nothing prevents dictation. Each row overrides only what it names, so the
 * empty row expects undefined and the last row proves that a queued edit outranks an offline
 * machine.
 */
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
] as const)('with %j, the reason that dictation is disabled is %s', (obstacles, reason) => {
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
    expect(isReconnectButton(canSend, feedback)).toBe(expected);
  },
);
