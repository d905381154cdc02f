import type { Machine } from '@/model/machine/machine';
import { keepingHeld } from '@/model/read/answers';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

const accountId = () => useAuthStore.getState().user?.id;

/**
 * Asks for the account's machines and gives them as the store then holds them: a newer list, and a
 * status that the relay has told meanwhile, hold over this answer. Fails without a list, and then
 * changes nothing; fails too when the account has changed.
 */
export async function reloadMachines(): Promise<Machine[]> {
  const asker = accountId();
  // A screen's first effect runs before that of the frame around it, which starts the engine.
  await Promise.resolve();
  const engine = getSyncEngine();
  // Outside that frame nothing syncs, and no event can be newer than the list.
  const listed = await (engine ? engine.reloadMachines() : machineAccountClient.listMachines());
  if (accountId() !== asker) throw new Error('The account has changed');
  const store = useMachinesStore.getState();
  if (listed) store.setMachines(keepingHeld(listed, store.machines));
  return useMachinesStore.getState().machines;
}

/** Just after a start no machine is known yet, and none is offline for that. Never fails. */
export async function learnMachines(): Promise<void> {
  if (useMachinesStore.getState().machines.length === 0) await reloadMachines().catch(() => {});
}
