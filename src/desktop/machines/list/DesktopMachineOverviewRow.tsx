/*
 * Renders one machine of the list as a row that can be pressed, with a status dot, its name, a
 * line of facts and whether it is this computer. The translated status is used twice, for the dot
 * and for the label that screen readers get.
 */
import { useTranslation } from 'react-i18next';
import { useShownMachineState } from '@/desktop/machines/useShownMachineState';
import { groupInstalledAgents } from '@/machines/agents/installedAgents';
import { getMachineOsLabel } from '@/machines/machineOsLabel';
import { machineLabel, sharedBy } from '@/machines/sharedBy';
import type { Machine } from '@/model/machine/machine';
import { joinFacts } from '@/model/text/joinFacts';
import { Row } from '@/ui/list/Row';
import { StatusDot } from '@/ui/status/StatusDot';

interface Props {
  machine: Machine;
  /** Whether the machine is the computer on which the app runs. */
  local: boolean;
  /** Absent until the list of projects is loaded. */
  projectCount: number | undefined;
  onPress(): void;
}

export function DesktopMachineOverviewRow({ machine, local, projectCount, onPress }: Props) {
  const { t } = useTranslation();
  const { shown } = useShownMachineState(machine);
  const status = t(shown.label);
  const { cliVersion, os } = machine;
  const name = machine.name || t('machine');
  // Looks at the start of the name in any case, so "macOS" and "Darwin" get the first label and
  // "Windows" the second.
  const localLabel = /^(mac|darwin)/i.test(os)
    ? 'desktop_machine_local'
    : 'desktop_machine_this_computer';
  // Both "v1.2.0" and "1.2.0" are shown as "v1.2.0", because a leading "v" is removed before one
  // is added. The number of projects is compared with `undefined`, not tested for truth, so that a
  // known 0 is still shown.
  const facts = [
    sharedBy(machine, t),
    getMachineOsLabel(os),
    cliVersion ? `v${cliVersion.replace(/^v/i, '')}` : t('machine_version_unknown'),
    t('machine_agents_count_short', { count: groupInstalledAgents(machine).all.length }),
    projectCount !== undefined && t('desktop_machine_projects_count', { count: projectCount }),
  ];

  return (
    <Row
      leading={<StatusDot size={8} tone={shown.tone} label={status} />}
      title={name}
      detail={joinFacts(...facts)}
      value={t(local ? localLabel : 'desktop_machine_remote')}
      accessibilityLabel={`${machineLabel(machine, t)}, ${status}`}
      onPress={onPress}
      testID={`desktop-machine-${machine.id}`}
    />
  );
}
