import type { Machine } from '@/model/machine/machine';
import { withKnownRecords } from '@/model/read/answers';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

const accountId = () => useAuthStore.getState().user?.id;

/**
 * Fetches the account's machines from the service and returns the machines in the store. If a newer list or
 * event has arrived during the request, the store has the newer values. Fails without an answer, or if
 * another account has signed in.
 */
export async function reloadMachines(): Promise<Machine[]> {
  const asker = accountId();
  // If a screen calls this in its first effect, the engine may not exist yet: the layout around the screen
  // starts it, and the layout's effect runs after the screen's. So this waits for one tick.
  await Promise.resolve();
  const engine = getSyncEngine();
  // Outside the main screens no engine runs. Then there are no events either that could be newer.
  const listed = await (engine ? engine.reloadMachines() : machineAccountClient.listMachines());
  if (accountId() !== asker) throw new Error('The account has changed');
  const store = useMachinesStore.getState();
  if (listed) store.setMachines(withKnownRecords(listed, store.machines));
  return useMachinesStore.getState().machines;
}

/** Fetches the machines if the store has none. Otherwise they would all count as offline. Never fails. */
export async function ensureMachinesLoaded(): Promise<void> {
  if (useMachinesStore.getState().machines.length === 0) await reloadMachines().catch(() => {});
}
