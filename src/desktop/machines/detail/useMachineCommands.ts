/*
 * Builds the commands for one machine from the desktop's port, the machines store and a check of
 * the account.
 */
import { desktopMachinePort } from '@/desktop/machines/desktopMachinePort';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { askMachine } from '@/sync/account/askMachine';
import { useModel } from '@/ui/useModel';
import { createMachineCommands } from './machineCommands';

export const useMachineCommands = (machineId: string) =>
  useModel(
    () =>
      createMachineCommands({
        ...desktopMachinePort,
        // Looks the record up at each call instead of keeping it, because `pause` reads it again
        // after its request to see whether the machine was paused after all.
        machine: () => useMachinesStore.getState().machines.find(({ id }) => id === machineId),
        ask: askMachine,
        isCurrent: whileSameAccount(),
      }),
    [machineId],
  );
