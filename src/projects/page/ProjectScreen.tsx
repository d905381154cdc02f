import { useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { describeFailure } from '@/i18n/describeFailure';
import { useMachinePresentationState } from '@/machines/presence/useMachinePresentationState';
import type { ProjectGroup } from '@/model/project/projectGroups';
import { alert } from '@/platform/dialogs';
import { ProjectInlineLaunchPanel } from '@/projects/launch/ProjectInlineLaunchPanel';
import { isHomeDirectoryAlias } from '@/projects/projectDirectory';
import { projectHref } from '@/projects/projectHref';
import { useAuthStore } from '@/service/sign-in/authStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import type { AppConnectivityStatus } from '@/sync/relay/status/connectivity';
import { useAppConnectivityStatus } from '@/sync/relay/status/useAppConnectivityStatus';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';
import { Screen } from '@/ui/frame/Screen';
import { useModel } from '@/ui/useModel';
import { NewChatSheet } from './NewChatSheet';
import { ProjectHeader } from './ProjectHeader';
import { ProjectSessionList } from './ProjectSessionList';
import { createProjectPage } from './projectPage';
import { createSessionPaging, resolveProjectSessionPageSurfaceState } from './sessionPaging';

const services = { runtime: accountRuntime, client: machineAccountClient };

interface Props {
  machineId: string;
  workDir: string;
  /** Starts a conversation in a way of its own; otherwise a sheet of this screen does. */
  onNewChat?(project: ProjectGroup): void;
}

export function ProjectScreen({ machineId, workDir, onNewChat }: Props) {
  const { t } = useTranslation();
  const router = useRouter();
  const accountId = useAuthStore((state) => state.user?.id);
  const [isLaunching, setIsLaunching] = useState(false);
  const [state, page] = useModel(
    () => createProjectPage({ machineId, workDir }, services),
    [machineId, workDir],
  );
  const { machine, group, sessions } = state;

  const projectId = (accountId && group?.id) || '';
  const connectivity = useAppConnectivityStatus();
  // biome-ignore lint/correctness/useExhaustiveDependencies(accountId): another account pages anew
  const [pagingState, paging] = useModel(
    (latest: () => AppConnectivityStatus) =>
      createSessionPaging(projectId, {
        load: accountRuntime.loadProjectSessions,
        connectivity: latest,
      }),
    [projectId, accountId],
    { inputs: connectivity },
  );
  useEffect(() => {
    if (connectivity === 'connected') paging.recover();
  }, [connectivity, paging]);
  const surface = resolveProjectSessionPageSurfaceState({
    ...pagingState,
    projectAvailable: !!group,
    sessionCount: sessions.length,
    localIndexLoading: state.localIndexLoading,
  });

  const relayPhase = useRelayConnectivitySnapshot()?.phase;
  const machineState = useMachinePresentationState(machine?.online, relayPhase, machineId);
  const isAlias = isHomeDirectoryAlias(workDir);
  const resolvesHome = isAlias && machineState === 'online';
  // Only in front: the route that is replaced is always the one on top.
  useFocusEffect(
    useCallback(() => {
      if (!accountId || !resolvesHome) return;
      return page.resolveHome(
        (project) => router.replace(projectHref(project)),
        (error) => alert(t('error'), describeFailure(error, t('error_unknown'))),
      );
    }, [accountId, resolvesHome, page, router, t]),
  );

  const closeSheet = () => setIsLaunching(false);
  const header = (
    <ProjectHeader
      page={state}
      machineState={machineState}
      newChat={surface === 'forbidden' ? 'hidden' : isAlias ? 'disabled' : 'offered'}
      onNewChat={() => (onNewChat && group ? onNewChat(group) : setIsLaunching(true))}
    />
  );
  return (
    <Screen header={header} avoidsKeyboard={false} testID="project-screen">
      {surface !== 'forbidden' && <ProjectSessionList {...{ page, paging, sessions }} />}
      {isLaunching && (
        <NewChatSheet onClose={closeSheet}>
          {machine && group && (
            <ProjectInlineLaunchPanel machine={machine} project={group} onClose={closeSheet} />
          )}
        </NewChatSheet>
      )}
    </Screen>
  );
}
