import { useMemo, useSyncExternalStore } from 'react';
import {
  getDesktopAccountRuntimeState,
  subscribeDesktopAccountRuntimeState,
} from '@/desktop/bridge/desktopAccountActions';
import { useListAnswer } from '@/model/account/listAnswers';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { reloadLists } from '@/ui/status/UnknownList';
import { useRedrawAt } from '@/ui/time/useRedrawAt';
import {
  type DesktopMachineInventory,
  resolveDesktopMachineInventory,
  surfaceOfMissingMachine,
  timeToShowOutage,
} from './machineInventory';

/**
 * The account's machines, and what their list shows. This hook does not start the runtime, from which the
 * state comes. `useDesktopAccountSync` does that.
 */
export function useDesktopMachineListModel(): DesktopMachineInventory & { retry(): void } {
  const accountId = useAuthStore((state) => state.user?.id);
  const machines = useMachinesStore((state) => state.machines);
  const answer = useListAnswer('machines');
  const runtime = useSyncExternalStore(
    subscribeDesktopAccountRuntimeState,
    getDesktopAccountRuntimeState,
  );
  const showsAt = timeToShowOutage(runtime);
  const isCutOff = showsAt !== null && showsAt <= Date.now();
  useRedrawAt(isCutOff ? null : showsAt);
  return useMemo(
    () => ({
      ...resolveDesktopMachineInventory({ accountId, machines, answer, runtime, isCutOff }),
      retry: reloadLists,
    }),
    [accountId, machines, answer, runtime, isCutOff],
  );
}

/**
 * One machine of the list. If `machine` is undefined and `surface` is "empty", the machine does not exist.
 */
export function useDesktopMachine(machineId: string | undefined) {
  const { machines, surface, retry } = useDesktopMachineListModel();
  const answer = useListAnswer('machines');
  const machine = machines.find(({ id }) => id === machineId);
  return { machine, surface: machine ? surface : surfaceOfMissingMachine(surface, answer), retry };
}
