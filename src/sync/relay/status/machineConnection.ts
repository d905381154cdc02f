import { listedMachines, machineById, useMachinesStore } from '@/model/stores/machinesStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { connectionTime } from './connectivity';

/** Undefined without a connection, and until the service has said whether the machine is online. */
export function isMachineOnline(machineId: string): boolean | undefined {
  if (accountRuntime.getConnectivitySnapshot()?.phase !== 'connected') return undefined;
  const isOnline = !!machineById(machineId)?.online;
  return isOnline || listedMachines() ? isOnline : undefined;
}

/** When the relay connection to the machine began; null while the machine can't be reached. */
function connectedSince(machineId: string): number | null {
  return isMachineOnline(machineId)
    ? connectionTime(accountRuntime.getConnectivitySnapshot())
    : null;
}

/** Calls the listener whenever the machine can be reached again. The listener should repeat what has failed. */
export function onMachineReturn(machineId: string, listener: () => void): () => void {
  let last = connectedSince(machineId);
  const check = () => {
    const before = last;
    last = connectedSince(machineId);
    if (last !== null && last !== before) listener();
  };
  const endings = [useMachinesStore.subscribe(check), accountRuntime.subscribeConnectivity(check)];
  return () => {
    for (const end of endings) end();
  };
}
