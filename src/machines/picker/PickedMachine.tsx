import { OfflineMachineCard } from '@/machines/card/OfflineMachineCard';
import { useMachineCardActions } from '@/machines/card/useMachineCardActions';
import { DirBrowser } from '@/machines/directory/DirBrowser';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import { createProjectAt } from '@/projects/createProjectAt';
import { getLastWorkDir } from '@/projects/launch/launchMemory';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { useModel } from '@/ui/useModel';
import { MachinePickerCard } from './MachinePickerCard';
import { createProjectCreation } from './projectCreation';

interface Props {
  machine: Machine;
  onCreated(project: Project): void;
}

const calls = { runtime: accountRuntime, client: machineAccountClient };

/** A machine in the picker. A half-typed name and the chosen directory stay while the machine is offline. */
export function PickedMachine({ machine, onCreated }: Props) {
  const actions = useMachineCardActions(machine);
  const [{ directory, browsing }, creation] = useModel(
    (inputs: () => Props['onCreated']) =>
      createProjectCreation(getLastWorkDir(machine.id), {
        create: (chosen) => createProjectAt(machine.id, chosen, calls),
        onCreated: (project) => inputs()(project),
      }),
    [machine.id],
    { inputs: onCreated },
  );
  return (
    <>
      {machine.online ? (
        <MachinePickerCard machine={machine} actions={actions} creation={creation} />
      ) : (
        <OfflineMachineCard machine={machine} actions={actions} />
      )}
      {browsing && (
        <DirBrowser
          machineId={machine.id}
          initialPath={directory}
          onSelect={creation.choose}
          onClose={creation.closeBrowser}
        />
      )}
    </>
  );
}
