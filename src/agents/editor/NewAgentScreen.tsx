import { useLocalSearchParams } from 'expo-router';
import { accountAgentPorts, useAccountId } from '@/agents/agentPorts';
import { useStoredEdits } from '@/agents/form/storedEdits';
import { hasUnsavedChanges } from '@/agents/form/unsavedChanges';
import { useAvailablePlaces } from '@/agents/form/useAvailablePlaces';
import { useDiscardQuestion } from '@/ui/frame/useDiscardQuestion';
import { useGoBack } from '@/ui/frame/useGoBack';
import { useLatest } from '@/ui/useLatest';
import { useModel, useModelState } from '@/ui/useModel';
import { AgentAvatarEditor } from './AgentAvatarEditor';
import { createAgentCreation } from './agentCreation';
import { EditorPage } from './EditorPage';
import { editorQuestions } from './editorQuestions';
import { openNewAgent, parentOfAgentForm, roomOfNewAgent } from './editorRoutes';

export function NewAgentScreen() {
  const forRoomId = roomOfNewAgent(useLocalSearchParams());
  const accountId = useAccountId();
  const goBack = useGoBack(parentOfAgentForm({ forRoomId }));
  const afterCreation = useLatest((agentId: string) =>
    leave(() => openNewAgent(agentId, forRoomId)),
  );
  const [{ picture, avatarBusy }, creation] = useModel(
    () =>
      createAgentCreation(accountAgentPorts(accountId), {
        ...editorQuestions,
        onCreated: (agentId) => afterCreation()(agentId),
      }),
    [accountId, afterCreation],
  );
  const leave = useDiscardQuestion(
    useModelState(creation.form, (form) => hasUnsavedChanges({ ...form, avatar: picture })),
  );
  useAvailablePlaces(creation.form);
  useStoredEdits(creation.form, { accountId });
  const name = useModelState(creation.form, ({ values }) => values.displayName);
  const { busy } = useModelState(creation.submission);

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
