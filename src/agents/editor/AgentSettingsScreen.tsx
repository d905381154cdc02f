import { router, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { accountAgentPorts, useAccountId } from '@/agents/agentPorts';
import { describeAgentDeletion } from '@/agents/describeAgentDeletion';
import { useStoredEdits } from '@/agents/form/storedEdits';
import { hasUnsavedChanges } from '@/agents/form/unsavedChanges';
import { useAvailablePlaces } from '@/agents/form/useAvailablePlaces';
import { SavedToast, tellSaved } from '@/agents/SavedToast';
import { i18n } from '@/i18n/setup';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { lastingModels } from '@/model/screen/lastingModels';
import { alert, confirm } from '@/platform/dialogs';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useDiscardQuestion } from '@/ui/frame/useDiscardQuestion';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { LoadState } from '@/ui/status/LoadState';
import { useModel, useModelState } from '@/ui/useModel';
import { AgentAvatarEditor } from './AgentAvatarEditor';
import { type AgentEditorModel, createAgentEditorModel } from './agentEditor';
import { EditorPage } from './EditorPage';
import { editorQuestions } from './editorQuestions';
import { parentOfAgentForm } from './editorRoutes';

type Params = { agentId: string; returnAfterSave?: string };

/** The callbacks of the screen that was the last to show the editor. */
interface Page {
  afterSave(message: string): void;
  afterDeletion(): void;
}

/** A save goes on if the person leaves the form. If they come back meanwhile, they see the same editor. */
const openEditor = lastingModels<AgentEditorModel, Page>();

export function AgentSettingsScreen() {
  const { t } = useTranslation();
  const { agentId = '', returnAfterSave } = useLocalSearchParams<Params>();
  const accountId = useAccountId();
  const goBack = useGoBack(parentOfAgentForm({ agentId }));
  const page: Page = {
    afterSave(message) {
      tellSaved({ agentId, message });
      // If the person has typed more during the save, this text is not saved yet, so the screen stays open.
      const isDone = !hasUnsavedChanges(editor.form.getState());
      if (returnAfterSave === '1' && isDone) leave(goBack);
    },
    afterDeletion: () => leave(() => router.dismissTo('/(main)/agents')),
  };
  const [{ agent, loadFailed, isGone, deleting, avatarBusy }, editor] = useModel(
    (inputs) =>
      openEditor(
        JSON.stringify([accountId, agentId]),
        (latest, isShown) =>
          createAgentEditorModel(accountAgentPorts(accountId), agentId, {
            ...editorQuestions,
            isShown,
            onSaved: (message) => latest().afterSave(i18n.t(message)),
            tellFailed: (failure, agentName) =>
              alert(isShown() ? i18n.t('agents_save') : agentName, i18n.t(failure)),
            onDeleted: () => latest().afterDeletion(),
            tellDeleteFailed: (error) => alert(i18n.t(failureKey(error, 'agents_delete_failed'))),
          }),
        inputs,
      ),
    [accountId, agentId],
    { inputs: page },
  );
  useAvailablePlaces(editor.form);
  const survivesLeaving = editor.submission.isRunning;
  useStoredEdits(editor.form, { accountId, agentId, isReady: !!agent, survivesLeaving });
  const isChanged = useModelState(editor.form, hasUnsavedChanges);
  const { busy } = useModelState(editor.submission);
  const leave = useDiscardQuestion(isChanged && !busy);
  const [isAboutToAsk, setIsAboutToAsk] = useState(false);

  // Typed text stays on the screen if the agent can't be edited any more.
  if (!agent || !(agent.isEditable || isChanged)) {
    return (
      <Screen header={<AppPageHeader title={t('agents_edit')} onBack={goBack} />}>
        {loadFailed || agent ? (
          <LoadState
            state="failed"
            text={t('spaces_agents_load_failed')}
            onRetry={editor.retry}
            retryTestID="agent-editor-retry"
          />
        ) : (
          <LoadState state="loading" />
        )}
      </Screen>
    );
  }

  const obstacle = isGone ? 'failure_gone' : agent.isEditable ? null : 'spaces_agents_load_failed';
  const offerDeletion = async () => {
    setIsAboutToAsk(true);
    const message = await describeAgentDeletion(t, agent);
    setIsAboutToAsk(false);
    const isConfirmed = await confirm({
      title: t('agents_delete_title', { name: agent.displayName }),
      message,
      confirmLabel: t('agents_delete'),
      cancelLabel: t('cancel'),
      destructive: true,
    });
    if (isConfirmed) await editor.remove();
  };
  const avatar = (
    <AgentAvatarEditor
      name={agent.displayName}
      avatar={agent.avatar}
      busy={avatarBusy}
      editor={editor}
      testID="agent-avatar-library"
    />
  );

  return (
    <>
      <EditorPage
        action="save"
        editor={editor}
        offersSubmit={isChanged}
        obstacle={obstacle && t(obstacle)}
        onBack={goBack}
        avatar={avatar}
      >
        <Section>
          <Row
            destructive
            icon="trash-outline"
            title={t('agents_delete')}
            busy={deleting || isAboutToAsk}
            disabled={busy || deleting || isAboutToAsk}
            onPress={offerDeletion}
            testID="agent-delete-action"
          />
        </Section>
      </EditorPage>
      <SavedToast agentId={agentId} />
    </>
  );
}
