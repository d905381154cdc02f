import { endAll } from '@/model/screen/whenever';
import { listedMachines, machineById, useMachinesStore } from '@/model/stores/machinesStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { connectionTime } from './connectivity';

/** Undefined without a connection, and until the service has said whether the machine is online. */
export function isMachineOnline(machineId: string): boolean | undefined {
  if (accountRuntime.getConnectivitySnapshot()?.phase !== 'connected') return undefined;
  const isOnline = !!machineById(machineId)?.online;
  return isOnline || listedMachines() ? isOnline : undefined;
}

/** Calls the listener whenever `isMachineOnline` may return something else. */
export const subscribeMachineOnline = (listener: () => void): (() => void) =>
  endAll(useMachinesStore.subscribe(listener), accountRuntime.subscribeConnectivity(listener));

/** When the relay connection to the machine began; null while the machine can't be reached. */
function connectedSince(machineId: string): number | null {
  return isMachineOnline(machineId)
    ? connectionTime(accountRuntime.getConnectivitySnapshot())
    : null;
}

/** Calls the listener whenever the machine can be reached again. The listener should repeat what has failed. */
export function onMachineReturn(machineId: string, listener: () => void): () => void {
  let last = connectedSince(machineId);
  return subscribeMachineOnline(() => {
    const before = last;
    last = connectedSince(machineId);
    if (last !== null && last !== before) listener();
  });
}
