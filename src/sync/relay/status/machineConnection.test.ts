import { expect, test, vi } from 'vitest';
import type { Machine } from '@/model/machine/machine';
import {
  DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT,
  type RelayConnectivitySnapshot,
} from '@/model/relay/relayConnectivity';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { onMachineReturn } from './machineConnection';

test('calls the listener when the machine or this device is online again', () => {
  let relay: RelayConnectivitySnapshot = DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT;
  const listeners = new Set<(snapshot: RelayConnectivitySnapshot) => void>();
  vi.spyOn(accountRuntime, 'getConnectivitySnapshot').mockImplementation(() => relay);
  vi.spyOn(accountRuntime, 'subscribeConnectivity').mockImplementation((listener) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  });
  const connect = (lastConnectedAt: number) => {
    relay = { ...relay, phase: 'connected', lastConnectedAt };
    for (const listener of listeners) listener(relay);
  };
  const { setMachines, updateMachineStatus } = useMachinesStore.getState();
  setMachines([{ id: 'm', online: false, agentList: [] as string[] } as Machine]);

  const isBack = vi.fn();
  const end = onMachineReturn('m', isBack);
  connect(1);
  expect(isBack).not.toHaveBeenCalled();
  updateMachineStatus('m', true);
  expect(isBack).toHaveBeenCalledTimes(1);
  updateMachineStatus('m', true, { region: 'eu' });
  expect(isBack).toHaveBeenCalledTimes(1);
  connect(2);
  expect(isBack).toHaveBeenCalledTimes(2);

  end();
  expect(listeners.size).toBe(0);
});
