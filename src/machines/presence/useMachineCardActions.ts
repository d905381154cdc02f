import { useTranslation } from 'react-i18next';
import type { Machine } from '@/model/machine/machine';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { useModel } from '@/ui/useModel';
import { createMachineCardActions } from './machineCardActions';
import { isMachineOwner } from './machineOwnership';

export type MachineCardActions = ReturnType<typeof useMachineCardActions>;

export function useMachineCardActions(machine: Machine) {
  const { t } = useTranslation();
  const [{ renameFailed, unbindFailed, ...state }, { getState, subscribe, ...actions }] = useModel(
    (name: () => string) => createMachineCardActions(machine.id, name, machineAccountClient),
    [machine.id],
    { inputs: machine.name },
  );
  return {
    ...state,
    ...actions,
    isOwner: isMachineOwner(machine),
    renameError: renameFailed ? t('rename_failed') : '',
    unbindError: unbindFailed ? t('unbind_machine_failed') : '',
  };
}
