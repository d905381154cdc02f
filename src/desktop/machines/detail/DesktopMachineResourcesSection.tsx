import { useLocalSearchParams } from 'expo-router';
import { useEffect, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { ShownMachineState } from '@/desktop/machines/useShownMachineState';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { groupInstalledAgents } from '@/machines/agents/installedAgents';
import { getAgentLaunchLabel } from '@/machines/launchLabels';
import { machineAgentsHref, machineSharingHref } from '@/machines/machineRoutes';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { machineStates } from '@/machines/presence/machinePresentation';
import { useIsSharingKnown } from '@/machines/sharing/useIsSharingKnown';
import { toolStates } from '@/machines/tools/toolTexts';
import { useListAnswer } from '@/model/account/listAnswers';
import { useIsDetectingAgents } from '@/model/machine/agentDetections';
import type { Machine } from '@/model/machine/machine';
import { projectHref } from '@/projects/projectHref';
import { useVisibleProjectRecords } from '@/projects/useVisibleProjectRecords';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { StatusDot } from '@/ui/status/StatusDot';
import { Text } from '@/ui/Text';
import {
  type DesktopMachineResourceStatus,
  resolveDesktopMachineResourceStatus,
} from './detailRules';

interface Props {
  machine: Machine;
  status: ShownMachineState;
}

/** A machine's AI tools and projects, and who else may use the machine. */
export function DesktopMachineResourcesSection({ machine, status }: Props) {
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const allProjects = useVisibleProjectRecords();
  const projects = useMemo(
    () => allProjects.filter(({ machineId }) => machineId === machine.id),
    [allProjects, machine.id],
  );
  const answer = useListAnswer('projects');
  const areProjectsUnknown = projects.length === 0 && answer !== 'answered';
  const tools = groupInstalledAgents(machine).all;
  const isDetecting = useIsDetectingAgents(machine.id);
  const { relayConnected } = status;
  const machineOnline = status.presentation === 'online';
  const projectStatus = relayConnected ? (machineOnline ? 'available' : 'unavailable') : 'unknown';
  const { sharedCount: count = 0 } = machine;
  const isSharingKnown = useIsSharingKnown();
  const sharing =
    count > 0 ? t('machine_shared_to_short', { count }) : t('machine_share_summary_private');

  return (
    <>
      <Section
        title={`${t('desktop_machine_tools')} · ${tools.length}`}
        action={
          <DesktopMachineAction
            compact
            label={t('desktop_machine_view_all')}
            onPress={() => router.navigate(machineAgentsHref(machine.id))}
            testID="desktop-machine-tools"
          />
        }
      >
        {tools.map(({ type, info }) => (
          <Row
            key={type}
            icon="terminal-outline"
            title={info?.display?.name || getAgentLaunchLabel(type)}
            detail={info?.runtime?.cliVersion || info?.display?.version || '—'}
            trailing={
              <ResourceStatus
                status={resolveDesktopMachineResourceStatus({
                  relayConnected,
                  machineOnline,
                  info,
                })}
              />
            }
          />
        ))}
        {tools.length === 0 && (
          <Row
            titleTone="secondary"
            title={t(isDetecting ? 'machine_agents_detecting' : 'desktop_machine_no_tools')}
          />
        )}
      </Section>
      <Section
        title={
          areProjectsUnknown
            ? t('desktop_machine_projects')
            : `${t('desktop_machine_projects')} · ${projects.length}`
        }
      >
        {projects.map((project) => (
          <Row
            key={project.id}
            icon="folder-outline"
            title={project.displayName || project.workDir}
            detail={project.workDir}
            trailing={<ResourceStatus status={projectStatus} />}
            onPress={() => router.navigate(projectHref(project))}
          />
        ))}
        {areProjectsUnknown && (
          <Row
            titleTone="secondary"
            title={t(answer === 'failed' ? 'projects_load_failed' : 'loading')}
          />
        )}
        {projects.length === 0 && !areProjectsUnknown && (
          <Row titleTone="secondary" title={t('desktop_machine_no_projects')} />
        )}
      </Section>
      {isMachineOwner(machine) && (
        <SharingEntry
          detail={isSharingKnown ? sharing : undefined}
          onPress={() => router.navigate(machineSharingHref(machine.id))}
        />
      )}
    </>
  );
}

/** The row that opens the sharing page. The focus returns to this row when the person comes back. */
function SharingEntry({ detail, onPress }: { detail?: string; onPress(): void }) {
  const { t } = useTranslation();
  const { setParams } = useDesktopNavigationRouter();
  const { returnFocus } = useLocalSearchParams<{ returnFocus?: string }>();
  const row = useRef<View>(null);
  useEffect(() => {
    if (returnFocus !== 'sharing') return;
    const frame = requestAnimationFrame(() => {
      row.current?.focus();
      setParams({ returnFocus: undefined });
    });
    return () => cancelAnimationFrame(frame);
  }, [returnFocus, setParams]);

  return (
    <Section>
      <Row
        rowRef={row}
        icon="people-outline"
        title={t('machine_share_page_title')}
        detail={detail}
        onPress={onPress}
        testID="desktop-machine-sharing"
      />
    </Section>
  );
}

const LOOKS = {
  ...toolStates,
  unavailable: machineStates.offline,
  unknown: machineStates.unknown,
};

function ResourceStatus({ status }: { status: DesktopMachineResourceStatus }) {
  const { t } = useTranslation();
  const { label, tone } = LOOKS[status];
  return (
    <View style={styles.status}>
      <StatusDot size={7} tone={tone} label="" />
      <Text step="desktop.metadata" tone="secondary" numberOfLines={1} style={styles.word}>
        {t(label)}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  status: { maxWidth: '35%', flexDirection: 'row', alignItems: 'center', gap: 6 },
  word: { flexShrink: 1 },
});
