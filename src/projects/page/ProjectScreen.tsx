/*
 * Puts the project page together from the route's machine id and folder. One model reads the
 * project from the stores, and a second one loads its sessions page by page once the project has
 * an id. Their states, the machine's presence and the state of the stored lists are merged into
 * one `surface`, which decides between placeholder, list and header button. A folder given as
 * "~/…" is first resolved on the machine, and the screen then replaces itself with the project of
 * the real path.
 */
import { useFocusEffect, useRouter } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { accountChatPorts } from '@/chat/accountChatPorts';
import { describeFailure } from '@/i18n/describeFailure';
import { useMachinePresentationState } from '@/machines/presence/useMachinePresentationState';
import { SharedMachineLine } from '@/machines/SharedMachineLine';
import { useListAnswer } from '@/model/account/listAnswers';
import type { ProjectGroup } from '@/model/project/projectGroups';
import { textOrEmpty } from '@/model/read/fields';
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
import { RecordGone } from '@/ui/frame/RecordGone';
import { Screen } from '@/ui/frame/Screen';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { LoadState } from '@/ui/status/LoadState';
import { reloadLists } from '@/ui/status/UnknownList';
import { metrics } from '@/ui/theme/metrics';
import { useModel } from '@/ui/useModel';
import { useTrueFor } from '@/ui/useTrueFor';
import { NewChatSheet } from './NewChatSheet';
import { ProjectHeader } from './ProjectHeader';
import { ProjectPlaceholder } from './ProjectPlaceholder';
import { ProjectSessionList } from './ProjectSessionList';
import { createProjectPage } from './projectPage';
import { createSessionPaging, resolveProjectSessionPageSurfaceState } from './sessionPaging';

/**
 * The account runtime with one method exchanged: sessions are deleted through the chat's ports.
 */
const services = {
  runtime: { ...accountRuntime, deleteSession: accountChatPorts.runtime.deleteSession },
  client: machineAccountClient,
};

/**
 * How long the page waits for sessions that the service has reported. The list shows a session only when
 * its conversation is loaded. While the machine is offline, the page goes on waiting.
 */
const LISTED_WITHIN_MS = [10_000];

interface Props {
  /** Called when the person wants a new session. If missing, this screen opens a sheet for it. */
  onNewChat?(project: ProjectGroup): void;
}

export function ProjectScreen({ onNewChat }: Props) {
  const params = useRouteParams();
  const machineId = textOrEmpty(params.machineId);
  const workDir = textOrEmpty(params.workDir);
  const { t } = useTranslation();
  const router = useRouter();
  const accountId = useAuthStore((state) => state.user?.id);
  const [isLaunching, setIsLaunching] = useState(false);
  // Another machine or folder in the route builds a new page model.
  const [state, page] = useModel(
    () => createProjectPage({ machineId, workDir }, services),
    [machineId, workDir],
  );
  const { machine, group, sessions } = state;

  // Empty while the account or the group's id is unknown. The paging model then requests nothing,
  // and it is rebuilt when the id arrives.
  const projectId = (accountId && group?.id) || '';
  const connectivity = useAppConnectivityStatus();
  // biome-ignore lint/correctness/useExhaustiveDependencies(accountId): another account needs a new model
  const [pagingState, paging] = useModel(
    (latest: () => AppConnectivityStatus) =>
      createSessionPaging(projectId, {
        load: accountRuntime.loadProjectSessions,
        connectivity: latest,
      }),
    [projectId, accountId],
    { inputs: connectivity },
  );
  // Runs when the connection comes back, and also for a new paging model while connected.
  // `recover` asks again for a page that has failed, without waiting for a scroll.
  useEffect(() => {
    if (connectivity === 'connected') paging.recover();
  }, [connectivity, paging]);

  const relayPhase = useRelayConnectivitySnapshot()?.phase;
  const machineState = useMachinePresentationState(machine?.online, relayPhase, machineId);
  const isAlias = isHomeDirectoryAlias(workDir);
  const [homeFailure, setHomeFailure] = useState<string | null>(null);
  // A failure makes this false, which keeps the effect below from trying again by itself. Clearing
  // `homeFailure` through the retry button makes it true again, provided the machine is still
  // online.
  const resolvesHome = isAlias && machineState === 'online' && homeFailure === null;
  // Only while this screen is in front, because `router.replace` replaces the top screen.
  useFocusEffect(
    useCallback(() => {
      if (!accountId || !resolvesHome) return;
      // The returned function becomes the cleanup. When the screen loses focus or a dependency
      // changes, a late answer neither navigates nor shows a failure.
      return page.resolveHome(
        (project) => router.replace(projectHref(project)),
        (error) => setHomeFailure(describeFailure(error, t('error_unknown'))),
      );
    }, [accountId, resolvesHome, page, router, t]),
  );

  const answer = useListAnswer('machines', 'projects', 'sessions');
  // The service has reported sessions, but the stores hold none for this folder yet.
  const isUnlisted = pagingState.hasFound && sessions.length === 0;
  const isListingLate = useTrueFor(isUnlisted, LISTED_WITHIN_MS) > 0;
  // The order of the fields matters, because later ones override `pagingState`. If sessions are
  // still unlisted after 12 seconds with the machine online, `hasFound` turns false and the page
  // stops waiting for them; with the machine offline it stays true. The alias override comes last,
  // so that it wins over both `projectAvailable` and `answer`.
  const surface = resolveProjectSessionPageSurfaceState({
    ...pagingState,
    hasFound: isUnlisted && (!isListingLate || machineState === 'offline'),
    projectAvailable: !!group,
    sessionCount: sessions.length,
    localIndexLoading: state.localIndexLoading,
    answer,
    // Until the machine has said which folder "~/…" is, the project counts neither as missing nor as empty.
    ...(isAlias && machine && { projectAvailable: false, answer: 'awaited' }),
  });

  // The machine's state is checked first, so a press on the dimmed button gets an explanation
  // instead of a launch. A caller's `onNewChat` takes precedence over the sheet, but needs a group
  // to pass on.
  function startChat(): void {
    if (machineState === 'offline') {
      alert(t('machine_not_online_named', { machine: state.machineLabel }));
    } else if (machineState !== 'online') alert(t('machine_reconnecting'));
    else if (onNewChat && group) onNewChat(group);
    else setIsLaunching(true);
  }
  // Stored sessions stay visible during loading and after a failed load. A refusal hides them even
  // if they are stored.
  const hasList = sessions.length > 0 && surface !== 'forbidden';
  const closeSheet = () => setIsLaunching(false);
  // True if the page can't go on without the machine: either it has to resolve "~/…", or reported
  // sessions have not been listed.
  const isAway = machineState === 'offline' && (isAlias || isUnlisted);
  // A failure to resolve the home folder takes the place of the placeholder, whatever the surface
  // is. Without a group there is nothing to page through, so retry reloads the lists instead. The
  // sheet also needs machine and group, and disappears if one of them is lost.
  return (
    <Screen
      header={
        <>
          <ProjectHeader
            page={state}
            machineState={machineState}
            newChat={
              !group || surface === 'forbidden' ? 'hidden' : isAlias ? 'disabled' : 'offered'
            }
            onNewChat={startChat}
          />
          <SharedMachineLine machineId={machineId} />
        </>
      }
      avoidsKeyboard={false}
      testID="project-screen"
    >
      <View style={hasList ? metrics.page.row : styles.fills}>
        {homeFailure === null ? (
          <ProjectPlaceholder
            surface={surface}
            offlineMachine={isAway ? state.machineLabel : null}
            compact={sessions.length > 0}
            onRetry={group ? paging.retry : reloadLists}
            onNewChat={startChat}
          />
        ) : (
          <LoadState
            compact={sessions.length > 0}
            state="failed"
            text={homeFailure}
            onRetry={() => setHomeFailure(null)}
          >
            <RecordGone />
          </LoadState>
        )}
      </View>
      {hasList && <ProjectSessionList page={page} paging={paging} sessions={sessions} />}
      {isLaunching && machine && group && (
        <NewChatSheet onClose={closeSheet}>
          <ProjectInlineLaunchPanel machine={machine} project={group} onClose={closeSheet} />
        </NewChatSheet>
      )}
    </Screen>
  );
}

/**
 * Without a list the message gets the full height. Above a list it takes only the height it needs.
 */
const styles = StyleSheet.create({ fills: { flex: 1 } });
