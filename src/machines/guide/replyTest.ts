import { createStore } from 'zustand/vanilla';
import { agentValidationMessageKey } from '@/agents/saveMessages';
import { VALIDATION_WAITS } from '@/agents/validationWaits';
import { readTypedPath } from '@/machines/directory/directoryPaths';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import type { Machine } from '@/model/machine/machine';
import { readable } from '@/model/screen/screenModel';
import { getMachineAgentInfo } from '@/projects/launch/agentModels';

/** Returns the payload of the machine's answer, and throws if the machine refuses. */
export type AskForReply = (
  machineId: string,
  method: 'agent.workspace.validate',
  params: Record<string, unknown>,
  timeouts: { connectTimeoutMs: number; responseTimeoutMs: number },
) => Promise<Record<string, unknown>>;

/** Lets the machine send a test message to the agent. Throws if that fails; the message of the error is a code. */
export async function testAgentPreparationReply(
  machine: Machine,
  runtimeAdapter: string,
  directory: string,
  modelId: string | null,
  ask: AskForReply,
): Promise<void> {
  const workDir = readTypedPath(directory);
  if (!machine.online) throw new Error('not connected');
  if (!isMachineOwner(machine)) throw new Error('agent_preparation_owner_required');
  if (!machine.agentList.includes(runtimeAdapter)) {
    throw new Error('agent_validation_runtime_unavailable');
  }
  if (!workDir) throw new Error('agent_validation_workdir_invalid');
  const params = { runtimeAdapter, workDir, modelId, sessionMode: 'standard' };
  const { ready } = await ask(machine.id, 'agent.workspace.validate', params, VALIDATION_WAITS);
  if (ready !== true) throw new Error('agent_validation_response_failed');
}

/** Everything that a test depends on, besides the directory and the model. */
export interface ReplyTestSetting {
  accountId: string | undefined;
  machine: Machine;
  agentType: string;
  refreshRevision: number;
  refreshing: boolean;
}

interface ReplyTestState {
  workDir: string;
  /** Null means the agent's default model. */
  modelId: string | null;
  running: boolean;
  /** Without an `error`, the test has passed. Use `shownResult`, which leaves out an old result. */
  result: { key: string; error?: ReturnType<typeof agentValidationMessageKey> } | null;
}

/** Returns all values that a result depends on, as one text. If this text changes, the result is outdated. */
function resultKey({ workDir, modelId }: ReplyTestState, setting: ReplyTestSetting): string {
  const { accountId, machine, agentType, refreshRevision } = setting;
  const where = [machine.id, machine.online, machine.role, getMachineAgentInfo(machine, agentType)];
  return JSON.stringify([accountId, agentType, workDir, modelId, refreshRevision, where]);
}

/** The test's result, or null if anything that it depends on has changed since. */
export const shownResult = (state: ReplyTestState, setting: ReplyTestSetting) =>
  state.result?.key === resultKey(state, setting) ? state.result : null;

export type ReplyTest = ReturnType<typeof createReplyTest>;

export function createReplyTest(setting: () => ReplyTestSetting, ask: AskForReply) {
  const store = createStore<ReplyTestState>()(() => ({
    workDir: '',
    modelId: null,
    running: false,
    result: null,
  }));
  const { getState, setState } = store;
  const currentKey = () => resultKey(getState(), setting());

  return {
    ...readable(store),
    setWorkDir: (workDir: string) => setState({ workDir }),
    selectModel: (modelId: string | null) => setState({ modelId }),

    async run(): Promise<void> {
      const { workDir, modelId, running } = getState();
      const { machine, agentType, refreshing } = setting();
      if (running || refreshing) return;
      const key = currentKey();
      setState({ running: true, result: null });
      const error = await testAgentPreparationReply(machine, agentType, workDir, modelId, ask).then(
        () => undefined,
        (failure) => agentValidationMessageKey(failure, 'agents_validation_response_failed'),
      );
      // The result no longer counts if something that it depends on has changed during the test.
      setState({ running: false, result: key === currentKey() ? { key, error } : null });
    },
  };
}
