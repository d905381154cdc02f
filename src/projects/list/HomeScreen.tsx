import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { alert } from '@/platform/dialogs';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { ConnectivityHeader } from '@/ui/frame/ConnectivityHeader';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Screen } from '@/ui/frame/Screen';
import { Button } from '@/ui/input/Button';
import { RecordList } from '@/ui/list/RecordList';
import { LoadState } from '@/ui/status/LoadState';
import { UnknownList } from '@/ui/status/UnknownList';
import { useModel, useModelState } from '@/ui/useModel';
import { CallButton } from '@/voice/call/CallButton';
import { MobileProjectListItem } from './MobileProjectListItem';
import { createProjectList, type ProjectList } from './projectList';

/** The projects tab. */
export function HomeScreen() {
  const { t } = useTranslation();
  const [hasMachines, list] = useModel(() => createProjectList(accountRuntime), [], {
    select: (state) => state.hasMachines,
  });
  const createButton = hasMachines && (
    <HeaderIconButton
      icon="add"
      label={t('start_new_project')}
      accessibilityHint={t('start_new_project_hint')}
      onPress={useSheetsStore.getState().openMachinePicker}
      onLongPress={() => alert(t('start_new_project'), t('start_new_project_hint'))}
      testID="projects-create"
    />
  );
  return (
    <Screen
      header={
        <ConnectivityHeader
          title={t('workspace_agents')}
          leading={hasMachines && <CallButton />}
          trailing={createButton}
        />
      }
      avoidsKeyboard={false}
      testID="projects-screen"
    >
      <Projects list={list} hasMachines={hasMachines} />
    </Screen>
  );
}

function Projects({ list, hasMachines }: { list: ProjectList; hasMachines: boolean }) {
  const { t } = useTranslation();
  const keys = useModelState(list, (state) => state.keys);
  const answer = useModelState(list, (state) => state.answer);
  const renderRow = useCallback(
    ({ item }: { item: string }) => <MobileProjectListItem list={list} projectKey={item} />,
    [list],
  );
  if (keys.length === 0 && answer !== 'answered') {
    return <UnknownList answer={answer} failure={t('projects_load_failed')} />;
  }
  if (keys.length === 0) return <NoProjects hasMachines={hasMachines} />;
  return (
    <RecordList data={keys} keyExtractor={String} renderItem={renderRow} testID="project-list" />
  );
}

function NoProjects({ hasMachines }: { hasMachines: boolean }) {
  const { t } = useTranslation();
  const { openMachinePicker, openAddMachine } = useSheetsStore.getState();
  return (
    <LoadState
      state="empty"
      icon={hasMachines ? 'chatbubbles-outline' : 'desktop-outline'}
      text={t(hasMachines ? 'no_projects_hint' : 'no_machines')}
    >
      <Button
        pill
        icon="add"
        label={t(hasMachines ? 'start_new_project' : 'first_machine_setup_title')}
        onPress={hasMachines ? openMachinePicker : openAddMachine}
        testID="projects-first-step"
      />
    </LoadState>
  );
}
