import { router, useLocalSearchParams } from 'expo-router';
import { accountAgentPorts, useAccountId } from '@/agents/agentPorts';
import { agentHref } from '@/agents/agentRoutes';
import { useKeptWords } from '@/agents/form/keptWords';
import { hasUnsavedChanges } from '@/agents/form/unsavedChanges';
import { useFormSurroundings } from '@/agents/form/useFormSurroundings';
import { addRoomAgentHref, RETURN_TO_ADDING } from '@/rooms/agents/roomAgentRoutes';
import { useDiscardQuestion } from '@/ui/frame/useDiscardQuestion';
import { useGoBack } from '@/ui/frame/useGoBack';
import { useLatest } from '@/ui/useLatest';
import { useModel, useModelState } from '@/ui/useModel';
import { AgentAvatarEditor } from './AgentAvatarEditor';
import { createAgentCreation } from './agentCreation';
import { EditorPage } from './EditorPage';
import { editorQuestions } from './editorQuestions';

type Params = { returnTo: string; roomId: string };

export function NewAgentScreen() {
  const { returnTo, roomId } = useLocalSearchParams<Params>();
  const forRoomId = returnTo === RETURN_TO_ADDING ? roomId : undefined;
  const accountId = useAccountId();
  const goBack = useGoBack('/(main)/agents');
  const afterCreation = useLatest((agentId: string) =>
    leave(() => {
      if (forRoomId) router.dismissTo(addRoomAgentHref(forRoomId, agentId));
      else router.replace(agentHref(agentId));
    }),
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
  useFormSurroundings(creation.form);
  useKeptWords(creation.form, { accountId }, (fields) =>
    creation.form.choose({ type: 'fields', fields }),
  );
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
