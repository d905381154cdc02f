import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProfileDevice } from '@/model/account/profileDevice';
import {
  clearProfileDevices,
  hydrateProfileDevices,
  seedProfileDevices,
  useProfileDevicesStore,
} from '@/storage/documents/profileDevices';
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';
import { refreshProfileDevices } from '@/sync/account/refreshProfileDevices';

const device = (id: string): ProfileDevice => ({
  id,
  platform: 'android',
  name: id,
  current: false,
  lastActiveAt: '',
});
const state = () => useProfileDevicesStore.getState();
const request = vi.spyOn(profileAccountClient, 'listDevices');

beforeEach(() => {
  request.mockReset();
});
afterEach(async () => {
  await clearProfileDevices('ada');
  await clearProfileDevices('ben');
});

test('the last known list is shown after a restart, and stays if a refresh fails', async () => {
  seedProfileDevices('ada', [device('d1')]);
  // Removes Ada's list from memory, as a restart does. It is then only in the cache.
  seedProfileDevices('ben', []);
  await hydrateProfileDevices('ada');
  expect(state()).toMatchObject({ userId: 'ada', devices: [device('d1')], loaded: true });

  request.mockRejectedValueOnce(new Error('offline'));
  await expect(refreshProfileDevices('ada')).rejects.toThrow('offline');
  expect(state()).toMatchObject({ devices: [device('d1')], loaded: true, refreshing: false });
});

test('a list from the service is not overwritten by the cache', async () => {
  seedProfileDevices('ada', [device('old')]);
  seedProfileDevices('ben', []);
  const hydration = hydrateProfileDevices('ada');
  seedProfileDevices('ada', [device('new')]);
  await hydration;
  expect(state().devices).toEqual([device('new')]);
});

test('two calls for one account share a request, and its late answer does not change the next account', async () => {
  let answer = (_devices: ProfileDevice[]) => {};
  request.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const both = [refreshProfileDevices('ada'), refreshProfileDevices('ada')];
  expect(state()).toMatchObject({ userId: 'ada', refreshing: true });
  seedProfileDevices('ben', [device('b1')]);
  answer([device('a1')]);

  expect(await Promise.all(both)).toEqual([[device('a1')], [device('a1')]]);
  expect(request).toHaveBeenCalledOnce();
  expect(state()).toMatchObject({ userId: 'ben', devices: [device('b1')] });
});
