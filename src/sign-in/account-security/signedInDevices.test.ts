/*
 * Checks the device list model against a fake client and a fake confirmation. The tests start from
 * a loaded list of three devices, call revoke or load, and then compare the state and the requests
 * made.
 */
import { expect, test, vi } from 'vitest';
import { createSignedInDevices } from '@/sign-in/account-security/signedInDevices';

/**
 * Only the id "this" yields the current device.
 */
const device = (id: string) => ({
  id,
  name: id,
  platform: 'web',
  current: id === 'this',
  lastActiveAt: '',
});
const [here, laptop, tablet] = [device('this'), device('laptop'), device('tablet')];

async function loaded() {
  const client = {
    listDevices: vi.fn(async () => [here, laptop, tablet]),
    revokeDevice: vi.fn(async (_id: string) => {}),
  };
  // Agrees by default; a test overrides single answers.
  const confirm = vi.fn(async () => true);
  const list = createSignedInDevices(client, confirm);
  await list.load();
  return { ...list, client, confirm, state: list.getState };
}

test('other devices are signed out one at a time, and only after a confirmation', async () => {
  const { revoke, client, confirm, state } = await loaded();
  // Stops before the question, because this device is the current one. Had it asked, it would have
  // used up the refusal prepared below.
  await revoke(here);
  confirm.mockResolvedValueOnce(false);
  await revoke(tablet);
  // Both questions open before either is answered. The laptop's answer arrives first and sets
  // revokingId, so the tablet's call ends at the check after its own question.
  await Promise.all([revoke(laptop), revoke(tablet)]);

  expect(client.revokeDevice).toHaveBeenCalledExactlyOnceWith('laptop');
  expect(state()).toMatchObject({ devices: [here, tablet], notice: 'device_revoked' });
});

test('a failure is shown, and the list stays as it was', async () => {
  const { revoke, load, client, state } = await loaded();
  const devices = [here, laptop, tablet];
  client.revokeDevice.mockRejectedValue(new Error());
  await revoke(laptop);
  expect(state()).toMatchObject({ devices, error: 'device_revoke_failed', revokingId: null });

  // The earlier load succeeded, so its three devices must survive this failure.
  client.listDevices.mockRejectedValue(new Error());
  await load();
  expect(state()).toMatchObject({ devices, error: 'account_security_load_failed', loading: false });
});
