import { useEffect } from 'react';
import { fetchLatestCliVersion } from '@/machines/cliVersion';
import { MachineUpgradeDialog } from '@/machines/upgrade/MachineUpgradeDialog';
import { createMachineUpgrade } from '@/machines/upgrade/machineUpgrade';
import { closeUpgradeDialog, useUpgradeDialog } from '@/machines/upgrade/upgradeDialog';
import type { Machine } from '@/model/machine/machine';
import { useMachineById, useMachinesStore } from '@/model/stores/machinesStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { tellMachine } from '@/sync/account/askMachine';
import { observeMachine } from '@/sync/account/observeMachine';
import { useClosedByNavigation } from '@/ui/frame/useClosedByNavigation';
import { useModel } from '@/ui/useModel';

/**
 * Shows the upgrade dialog. It is mounted beside the screens, because the row or card that opened the
 * dialog may disappear before the upgrade ends, for example while the machine restarts.
 */
export function UpgradeDialogHost() {
  const machineId = useUpgradeDialog((state) => state.machineId);
  const machine = useMachineById(machineId);
  const isMachineGone = machineId !== null && !machine;
  useEffect(() => {
    if (isMachineGone) closeUpgradeDialog();
  }, [isMachineGone]);
  useEffect(() => closeUpgradeDialog, []);
  return machine ? <UpgradeModal machine={machine} onClose={closeUpgradeDialog} /> : null;
}

function UpgradeModal({ machine, onClose }: { machine: Machine; onClose: () => void }) {
  const { id } = machine;
  const [, model] = useModel(
    () =>
      createMachineUpgrade(id, {
        newestVersion: () => fetchLatestCliVersion({ force: true }),
        observe: () => observeMachine(id).release,
        recordVersion: (version) =>
          useMachinesStore.getState().updateMachineCliVersion(id, version),
        start: (request, proof) => tellMachine(id, 'upgrade.start', request, proof),
        isCurrent: whileSameAccount(),
      }),
    [id],
  );
  useClosedByNavigation({ close: onClose });
  return <MachineUpgradeDialog machine={machine} model={model} onClose={onClose} />;
}
