import { useLocalSearchParams } from 'expo-router';
import { accountAgentPorts, useAccountId } from '@/agents/agentPorts';
import { useStoredEdits } from '@/agents/form/storedEdits';
import { hasUnsavedChanges } from '@/agents/form/unsavedChanges';
import { useAvailablePlaces } from '@/agents/form/useAvailablePlaces';
import { i18n } from '@/i18n/setup';
import { lastingModels } from '@/model/screen/lastingModels';
import { alert } from '@/platform/dialogs';
import { useDiscardQuestion } from '@/ui/frame/useDiscardQuestion';
import { useGoBack } from '@/ui/frame/useGoBack';
import { useModel, useModelState } from '@/ui/useModel';
import { AgentAvatarEditor } from './AgentAvatarEditor';
import { type AgentCreation, createAgentCreation } from './agentCreation';
import { EditorPage } from './EditorPage';
import { editorQuestions } from './editorQuestions';
import { openNewAgent, parentOfAgentForm, roomOfNewAgent } from './editorRoutes';

/**
 * A creation goes on if the person leaves the form. If they come back meanwhile, or after it has failed, they see the
 * same form.
 */
const openCreation = lastingModels<AgentCreation, (agentId: string) => void>();

export function NewAgentScreen() {
  const forRoomId = roomOfNewAgent(useLocalSearchParams());
  const accountId = useAccountId();
  const goBack = useGoBack(parentOfAgentForm({ forRoomId }));
  const afterCreation = (agentId: string) => leave(() => openNewAgent(agentId, forRoomId));
  const [{ picture, avatarBusy }, creation] = useModel(
    (inputs) =>
      openCreation(
        accountId,
        (latest, isShown) =>
          createAgentCreation(accountAgentPorts(accountId), {
            ...editorQuestions,
            isShown,
            onCreated: (agentId) => latest()(agentId),
            tellFailed: (failure, agentName) => alert(agentName, i18n.t(failure)),
          }),
        inputs,
      ),
    [accountId],
    { inputs: afterCreation },
  );
  const isChanged = useModelState(creation.form, (form) =>
    hasUnsavedChanges({ ...form, avatar: picture }),
  );
  const { busy } = useModelState(creation.submission);
  const leave = useDiscardQuestion(isChanged && !busy);
  useAvailablePlaces(creation.form);
  useStoredEdits(creation.form, { accountId, survivesLeaving: creation.submission.isRunning });
  const name = useModelState(creation.form, ({ values }) => values.displayName);

  const avatar = (
    <AgentAvatarEditor
      name={name}
      picture={picture}
      busy={avatarBusy}
      disabled={busy}
      editor={creation}
      testID="agent-avatar-draft-library"
    />
  );
  return (
    <EditorPage action="create" editor={creation} offersSubmit onBack={goBack} avatar={avatar} />
  );
}
