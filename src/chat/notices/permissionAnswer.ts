import { createStore } from 'zustand/vanilla';
import type { ChatHistory } from '@/chat/history/chatHistory';
import type { ChatSession } from '@/chat/session/chatSession';
import type { TranscriptState } from '@/chat/transcript/chatTranscript';
import type { PlainMessageKey } from '@/i18n/keys';
import { readable, type ScreenModel } from '@/model/screen/screenModel';
import { whenever } from '@/model/screen/whenever';
import type { accountRuntime } from '@/sync/account/accountRuntime';

const WAITS = { connectTimeoutMs: 15_000, responseTimeoutMs: 30_000 };

/** The newest question, if the agent waits for its answer and the question can be answered from here. */
const newestApproval = ({ runPhase, messages }: TranscriptState) =>
  runPhase === 'waiting_approval'
    ? messages.findLast(({ approval }) => approval?.permission)?.approval
    : undefined;

/**
 * The question to show. There is none while the chat is loading missed messages: the newest question on
 * the page may have been answered long ago.
 */
export const openApproval = (
  transcript: TranscriptState,
  { isCatchingUp }: Pick<ReturnType<ChatHistory['getState']>, 'isCatchingUp'>,
) => (isCatchingUp ? undefined : newestApproval(transcript));

/** Sends the person's answer to a question of the agent. A failed request is not repeated by itself. */
export function createPermissionAnswer(
  chat: ChatSession,
  transcript: ScreenModel<TranscriptState>,
  runtime: Pick<typeof accountRuntime, 'changeMachine'>,
  showError: (text: PlainMessageKey) => void,
) {
  const store = createStore(() => ({
    answeringOptionId: '',
    answeredPermissionId: '',
    failedPermissionId: '',
    /** Whether the machine was out of reach. The notice then shows the chat's obstacle as the reason. */
    isUnreached: false,
  }));
  let end = () => {};

  /**
   * Whether the question has disappeared after the request with the answer has failed. Perhaps another
   * device has answered the question.
   */
  function isAnswerInDoubt(): boolean {
    const { failedPermissionId } = store.getState();
    const open = newestApproval(transcript.getState())?.permission;
    return !!failedPermissionId && open?.id !== failedPermissionId;
  }

  async function respond(permissionId: string, optionId: string): Promise<void> {
    const { machineId, readOnly, obstacle } = chat.getState();
    if (!machineId || readOnly || store.getState().answeringOptionId) return;
    if (obstacle) return store.setState({ failedPermissionId: permissionId, isUnreached: true });
    store.setState({ answeringOptionId: optionId, failedPermissionId: '', isUnreached: false });
    const params = { sessionId: chat.sessionId, permissionId, optionId };
    const answer = await runtime
      .changeMachine(
        (send) => send(machineId, 'agent.permission.respond', params, WAITS),
        'repeatable',
      )
      .catch(() => undefined);
    store.setState({
      answeringOptionId: '',
      ...(answer?.ok
        ? { answeredPermissionId: permissionId }
        : { failedPermissionId: permissionId, isUnreached: !!chat.getState().obstacle }),
    });
  }

  return {
    ...readable(store),
    respond,

    start(): void {
      end = whenever(
        [store, transcript],
        () => [isAnswerInDoubt()],
        ([isInDoubt]) => {
          if (!isInDoubt) return;
          store.setState({ failedPermissionId: '' });
          showError('acp_permission_unconfirmed');
        },
      );
    },
    stop: () => end(),
  };
}
