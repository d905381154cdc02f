import { useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import {
  desktopAccountActions,
  getDesktopAccountRuntimeState,
  useDesktopAccountSync,
} from '@/desktop/bridge/desktopAccountActions';
import { DesktopMachineListState } from '@/desktop/machines/DesktopMachineListState';
import type { DesktopMachineListSurface } from '@/desktop/machines/machineInventory';
import { useDesktopControlState } from '@/desktop/machines/thisComputer/useDesktopControlState';
import { useDesktopMachine } from '@/desktop/machines/useDesktopMachineListModel';
import { createDesktopLaunchSheetLifetime } from '@/desktop/projects/launchSheetLifetime';
import { isAccountReady, isClientMissing } from '@/desktop/projects/machineReadiness';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { machineAgentsHref } from '@/machines/machineRoutes';
import { isMachineReachable } from '@/machines/presence/isMachineReachable';
import { machineLabel } from '@/machines/sharedBy';
import { useLacksTools } from '@/machines/tools/useLacksTools';
import type { Machine } from '@/model/machine/machine';
import { type ProjectLaunchContext, useSheetsStore } from '@/model/stores/sheetsStore';
import { getMachineAgentLabel, getMachineAgentModels } from '@/projects/launch/agentModels';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { useAuthStore } from '@/service/sign-in/authStore';
import { AGENT_DETECTION_WAITS } from '@/sync/account/refreshMachineAgents';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopDialogButtons } from '@/ui/desktop/DesktopDialogButtons';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import { DesktopAgentChoices, DesktopModelChoices } from './LaunchChoices';
import { launchObstacle, launchRefusal } from './launchObstacle';
import { createProjectLaunch } from './projectLaunch';

/** The dialog that starts a session in the project that was passed to `openProjectLaunch`. */
export function DesktopProjectLaunchSheet() {
  const accountId = useAuthStore((state) => state.user?.id);
  const context = useSheetsStore((state) =>
    state.projectLaunchOpen ? state.projectLaunchContext : null,
  );
  const lifetime = useMemo(
    () =>
      createDesktopLaunchSheetLifetime({
        account: () => useAuthStore.getState().user?.id ?? null,
        context: () => useSheetsStore.getState().projectLaunchContext,
        subscribeAccount: useAuthStore.subscribe,
        close: useSheetsStore.getState().closeProjectLaunch,
      }),
    [],
  );
  useEffect(lifetime.start, []);
  if (!context || !accountId) return null;
  return (
    <LaunchDialog
      key={JSON.stringify([accountId, context])}
      context={context}
      accountId={accountId}
    />
  );
}

interface DialogProps {
  context: ProjectLaunchContext;
  accountId: string;
}

function LaunchDialog({ context, accountId }: DialogProps) {
  const { t } = useTranslation();
  const close = useSheetsStore((state) => state.closeProjectLaunch);
  const { machine, surface, retry } = useDesktopMachine(context.machineId);
  const title = t('new_conversation');
  return (
    <DesktopDialog
      steady
      title={context.projectName ? `${context.projectName} · ${title}` : title}
      onClose={close}
    >
      {machine ? (
        <LaunchContent
          machine={machine}
          context={context}
          accountId={accountId}
          surface={surface}
          onClose={close}
        />
      ) : surface === 'ready' || surface === 'empty' ? (
        <ErrorLine text={t('machine_not_found')} />
      ) : (
        <DesktopMachineListState state={surface} onRetry={retry} />
      )}
    </DesktopDialog>
  );
}

interface ContentProps extends DialogProps {
  machine: Machine;
  surface: DesktopMachineListSurface;
  onClose(): void;
}

function LaunchContent({ machine, context, accountId, surface, onClose }: ContentProps) {
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const control = useDesktopControlState();
  const runtime = useDesktopAccountSync();
  const inputs = { control, router, onClose };
  const [state, launch] = useModel(
    (latest: () => typeof inputs) =>
      createProjectLaunch(context, {
        isCurrent: () => useAuthStore.getState().user?.id === accountId,
        isAccountReady: () => isAccountReady(getDesktopAccountRuntimeState(), accountId),
        isClientMissing: () => isClientMissing(context.machineId, latest().control),
        createSession: desktopAccountActions.createSession,
        refreshAgents: () =>
          desktopAccountActions.requestMachineOperation(
            'machine.agents.refresh',
            context.machineId,
            {},
            AGENT_DETECTION_WAITS,
          ),
        onLaunched({ id }) {
          latest().onClose();
          latest().router.navigate(sessionHref(id));
        },
      }),
    [context, accountId],
    { inputs },
  );
  const { agentList, selectedAgent, selectedModel, launching, refreshingTools, error } = state;
  const lacksTools = useLacksTools(machine);
  const clientMissing = isClientMissing(machine.id, control);
  const canLaunch = !launchRefusal({
    machine,
    agentType: selectedAgent,
    isClientMissing: clientMissing,
    isAccountReady: isAccountReady(runtime, accountId),
  });
  return (
    <View style={styles.content} testID="desktop-project-launch">
      <Section>
        <Row icon="desktop-outline" title={machineLabel(machine, t)} detail={context.workDir} />
      </Section>
      {agentList.length > 0 && (
        <>
          <DesktopAgentChoices
            agents={agentList}
            selected={selectedAgent}
            disabled={launching}
            getLabel={(agentType) => getMachineAgentLabel(machine, agentType)}
            onSelect={launch.selectAgent}
          />
          <DesktopModelChoices
            models={getMachineAgentModels(machine, selectedAgent)}
            selected={selectedModel}
            disabled={launching}
            onSelect={launch.selectModel}
          />
        </>
      )}
      <ErrorLine text={error} />
      {!canLaunch && !error && (
        <Text step="desktop.metadata" tone="secondary" aria-live="polite">
          {t(
            refreshingTools
              ? 'machine_agents_detecting'
              : launchObstacle({
                  machine,
                  surface,
                  isClientMissing: clientMissing,
                  status: runtime.status,
                }),
          )}
        </Text>
      )}
      {agentList.length === 0 && isMachineReachable(machine) && (
        <View style={styles.toolActions}>
          <DesktopMachineAction
            compact
            label={t('agents_validation_retry')}
            busy={refreshingTools}
            onPress={launch.refreshTools}
            testID="desktop-launch-refresh"
          />
          {lacksTools && (
            <DesktopMachineAction
              compact
              label={t('ai_setup_entry')}
              onPress={() => router.navigate(machineAgentsHref(machine.id))}
            />
          )}
        </View>
      )}
      <DesktopDialogButtons>
        <DesktopMachineAction compact label={t('cancel')} onPress={onClose} />
        <DesktopMachineAction
          compact
          primary
          label={t('start_new_chat')}
          busy={launching}
          disabled={!canLaunch}
          onPress={launch.launch}
          testID="desktop-launch-submit"
        />
      </DesktopDialogButtons>
    </View>
  );
}

const styles = StyleSheet.create({
  content: { gap: 14 },
  toolActions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
