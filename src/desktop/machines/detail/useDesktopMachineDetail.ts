/*
 * Builds the model of a machine's page from the commands on that machine, the desktop's own port
 * and the account's way to ask a machine.
 */
import { desktopMachinePort } from '@/desktop/machines/desktopMachinePort';
import { createMachineCommands } from '@/machines/commands/machineCommands';
import { heldMachine } from '@/model/stores/machinesStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { askMachine } from '@/sync/account/askMachine';
import { useModel } from '@/ui/useModel';
import { createDesktopMachineDetail } from './desktopMachineDetail';

/** The commands by the desktop's host. */
export const useDesktopMachineDetail = (machineId: string) =>
  useModel(() => {
    // Created once for each model and shared by the lookup below and the detail, so that both go
    // by the same account.
    const isCurrent = whileSameAccount();
    // As soon as the account is no longer the same, the machine counts as absent, whatever the
    // store holds.
    const machine = () => (isCurrent() ? heldMachine(machineId) : undefined);
    const calls = { ...desktopMachinePort, machine, ask: askMachine };
    return createDesktopMachineDetail(createMachineCommands(machineId, calls), isCurrent);
  }, [machineId]);
