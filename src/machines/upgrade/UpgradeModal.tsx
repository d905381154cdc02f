import { fetchLatestCliVersion } from '@/machines/cliVersion';
import { MachineUpgradeDialog } from '@/machines/upgrade/MachineUpgradeDialog';
import { createMachineUpgrade } from '@/machines/upgrade/machineUpgrade';
import type { Machine } from '@/model/machine';
import { whileSameAccount } from '@/service/whileSameAccount';
import { askMachine } from '@/sync/account/askMachine';
import { observeMachine } from '@/sync/account/observeMachine';
import { useModel } from '@/ui/useModel';

/** Open for as long as it is drawn. */
export function UpgradeModal({ machine, onClose }: { machine: Machine; onClose: () => void }) {
  const { id } = machine;
  const [, model] = useModel(
    () =>
      createMachineUpgrade(id, {
        newestVersion: () => fetchLatestCliVersion({ force: true }),
        observe: () => observeMachine(id).release,
        start: (request) => askMachine(id, 'upgrade.start', request),
        isCurrent: whileSameAccount(),
      }),
    [id],
  );
  return <MachineUpgradeDialog machine={machine} model={model} onClose={onClose} />;
}
