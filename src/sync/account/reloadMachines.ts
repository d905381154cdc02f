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
  // Waits for one tick, because the engine may not exist yet if a screen calls this in its first effect. The
  // layout around the screen starts the engine, and the layout's effect runs after the screen's.
  await Promise.resolve();
  const engine = getSyncEngine();
  // The engine puts the list into the store itself, and keeps newer values. Outside the main screens no engine
  // runs and no events arrive. So nothing in the store is newer, and the list is stored below.
  const listed = await (engine ? engine.reloadMachines() : machineAccountClient.listMachines());
  if (accountId() !== asker) throw new Error('The account has changed');
  const store = useMachinesStore.getState();
  if (listed) store.setMachines(withKnownRecords(listed, store.machines));
  return useMachinesStore.getState().machines;
}

/**
 * Fetches the machines if the store has none, because a machine that is missing there counts as offline. Never
 * fails.
 */
export async function ensureMachinesLoaded(): Promise<void> {
  if (useMachinesStore.getState().machines.length === 0) await reloadMachines().catch(() => {});
}
