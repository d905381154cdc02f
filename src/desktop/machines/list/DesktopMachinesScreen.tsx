/*
 * Lays out the page of machines from three sources: the list model, the state of this computer and
 * the projects of the account. The projects are counted by machine, this computer is moved to the
 * front, and each machine becomes a row that leads to its page. Above the rows there may be a card
 * about the missing client, a notice about the state of the list, or an introduction for an empty
 * account.
 */
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { DesktopMachineListState } from '@/desktop/machines/DesktopMachineListState';
import { useDesktopControlState } from '@/desktop/machines/thisComputer/useDesktopControlState';
import { useDesktopMachineListModel } from '@/desktop/machines/useDesktopMachineListModel';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { machineHref } from '@/machines/machineRoutes';
import { useListAnswer } from '@/model/account/listAnswers';
import type { Project } from '@/model/project/project';
import { useVisibleProjectRecords } from '@/projects/useVisibleProjectRecords';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPage } from '@/ui/desktop/DesktopPage';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { Section } from '@/ui/list/Section';
import { DesktopClientMissingCard } from './DesktopClientMissingCard';
import { DesktopMachineOverviewRow } from './DesktopMachineOverviewRow';

const ADD_MACHINE = { pathname: '/(main)/machines', params: { add: '1' } } as const;

/**
 * Projects on `m1`, `m1` and `m2` give 2 for `m1` and 1 for `m2`. A machine without projects has
 * no entry, so the caller has to decide what a missing count means.
 */
function countByMachine(projects: readonly Project[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { machineId } of projects) counts.set(machineId, (counts.get(machineId) ?? 0) + 1);
  return counts;
}

/** The account's machines. This computer is listed first. */
export function DesktopMachinesScreen() {
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  // `surface` selects the notice or the introduction, but the rows depend on `machines` alone.
  // Machines that are already known thus stay visible beneath a notice, which is then compact.
  const { machines, surface, retry } = useDesktopMachineListModel();
  // The card about the missing client needs both a `bridge` and a source of the kind "missing", so
  // it doesn't appear while the source is still unknown.
  const { status, connectorSource, bridge, refresh } = useDesktopControlState();
  const projects = useVisibleProjectRecords();
  const projectCounts = useMemo(() => countByMachine(projects), [projects]);
  // Tells "no projects" from "not known yet". A machine without a count gets 0 once the projects
  // were answered, and `undefined` before, which leaves the fact out of its row.
  const areProjectsKnown = useListAnswer('projects') === 'answered';
  // Until this computer's id is known, no machine counts as local and the order stays as it came.
  const isLocal = ({ id }: { id: string }) => id === status?.machineId;
  // Filtering twice keeps the order within both groups: with `b` as this computer, `a, b, c`
  // becomes `b, a, c`.
  const ordered = [...machines.filter(isLocal), ...machines.filter((each) => !isLocal(each))];
  // `push` adds a page to the history. `navigate` would replace this list, so that the back button
  // would skip it.
  const openAdding = () => router.push(ADD_MACHINE);

  return (
    <DesktopPage
      title={t('machines')}
      actions={
        <DesktopMachineAction
          compact
          primary
          icon="add"
          label={t('add_machine')}
          onPress={openAdding}
          testID="desktop-add-machine"
        />
      }
      testID="desktop-machines"
    >
      {bridge && connectorSource?.kind === 'missing' && (
        <DesktopClientMissingCard bridge={bridge} onRecheck={refresh} />
      )}
      {surface !== 'ready' && surface !== 'empty' && (
        <DesktopMachineListState state={surface} compact={ordered.length > 0} onRetry={retry} />
      )}
      {surface === 'empty' && (
        <DesktopStateCard
          icon="desktop-outline"
          title={t('desktop_first_use_title')}
          body={t('desktop_first_use_body')}
        >
          <DesktopMachineAction compact primary label={t('add_machine')} onPress={openAdding} />
          <DesktopMachineAction
            compact
            label={t('desktop_first_use_browse_rooms')}
            onPress={() => router.navigate('/(main)/spaces')}
          />
        </DesktopStateCard>
      )}
      {ordered.length > 0 && (
        <Section testID="desktop-machine-list">
          {ordered.map((machine) => (
            <DesktopMachineOverviewRow
              key={machine.id}
              machine={machine}
              local={isLocal(machine)}
              projectCount={projectCounts.get(machine.id) ?? (areProjectsKnown ? 0 : undefined)}
              onPress={() => router.navigate(machineHref(machine.id))}
            />
          ))}
        </Section>
      )}
    </DesktopPage>
  );
}
