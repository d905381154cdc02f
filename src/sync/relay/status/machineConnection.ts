import { useMachinesStore } from '@/model/stores/machinesStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { connectionTime } from './connectivity';

/** Since when the machine can be asked; null while it is out of reach. */
function connectedSince(machineId: string): number | null {
  const isOnline = useMachinesStore
    .getState()
    .machines.some(({ id, online }) => id === machineId && online);
  return isOnline ? connectionTime(accountRuntime.getConnectivitySnapshot()) : null;
}

/** Calls back each time that the machine has come within reach: what failed is worth another try. */
export function onMachineReturn(machineId: string, listener: () => void): () => void {
  let last = connectedSince(machineId);
  const look = () => {
    const before = last;
    last = connectedSince(machineId);
    if (last !== null && last !== before) listener();
  };
  const endings = [useMachinesStore.subscribe(look), accountRuntime.subscribeConnectivity(look)];
  return () => {
    for (const end of endings) end();
  };
}
