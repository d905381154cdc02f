import type { Machine } from '@/model/machine/machine';
import { withKnownRecords } from '@/model/read/answers';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

const accountId = () => useAuthStore.getState().user?.id;

/**
 * Asks the service for the account's machines and returns them as the store then holds them. If a newer
 * list or a status from the relay has come meanwhile, it counts more than this answer. Fails if no list
 * comes, or if the account has changed.
 */
export async function reloadMachines(): Promise<Machine[]> {
  const asker = accountId();
  // React runs a screen's first effect before that of the layout around the screen, which starts the
  // engine. After this tick the engine is there.
  await Promise.resolve();
  const engine = getSyncEngine();
  // Outside the main screens there is no engine, and so no event that could be newer than the list.
  const listed = await (engine ? engine.reloadMachines() : machineAccountClient.listMachines());
  if (accountId() !== asker) throw new Error('The account has changed');
  const store = useMachinesStore.getState();
  if (listed) store.setMachines(withKnownRecords(listed, store.machines));
  return useMachinesStore.getState().machines;
}

/** Loads the machines if none are known yet, so that none is taken for offline. Never fails. */
export async function learnMachines(): Promise<void> {
  if (useMachinesStore.getState().machines.length === 0) await reloadMachines().catch(() => {});
}
