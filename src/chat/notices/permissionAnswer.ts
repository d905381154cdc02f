import { createStore } from 'zustand/vanilla';
import type { ChatSession } from '@/chat/session/chatSession';
import { readable } from '@/model/screen/screenModel';
import type { accountRuntime } from '@/sync/account/accountRuntime';

const WAITS = { connectTimeoutMs: 15_000, responseTimeoutMs: 30_000 };

/** Takes the person's decision on what an agent asks to its machine. Nothing is repeated unasked. */
export function createPermissionAnswer(
  chat: ChatSession,
  runtime: Pick<typeof accountRuntime, 'requestMachine'>,
) {
  const store = createStore(() => ({
    answeringOptionId: '',
    answeredPermissionId: '',
    failedPermissionId: '',
    /** It failed for want of a connection, which the chat then tells by itself. */
    isUnreached: false,
  }));

  async function respond(permissionId: string, optionId: string): Promise<void> {
    const { machineId, obstacle } = chat.getState();
    if (!machineId || store.getState().answeringOptionId) return;
    if (obstacle) return store.setState({ failedPermissionId: permissionId, isUnreached: true });
    store.setState({ answeringOptionId: optionId, failedPermissionId: '', isUnreached: false });
    const params = { sessionId: chat.sessionId, permissionId, optionId };
    const answer = await runtime
      .requestMachine(machineId, 'agent.permission.respond', params, WAITS)
      .catch(() => undefined);
    store.setState({
      answeringOptionId: '',
      ...(answer?.ok
        ? { answeredPermissionId: permissionId }
        : { failedPermissionId: permissionId, isUnreached: !!chat.getState().obstacle }),
    });
  }

  return { ...readable(store), respond };
}
