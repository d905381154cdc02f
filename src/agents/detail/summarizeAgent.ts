/*
 * Turns an agent and its machine, if known, into short translated facts. `agentFacts` gives them
 * by name, and `summarizeAgent` appends the session mode and access for display in one line.
 */
import type { TFunction } from 'i18next';
import { fileAccessText } from '@/agents/permissionLabels';
import { sharedBy } from '@/machines/sharedBy';
import type { Agent } from '@/model/agent/agent';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import { managedAgentExecutionMode } from '@/model/agent/permissionPolicy';
import type { Machine } from '@/model/machine/machine';
import { getProjectDirName } from '@/model/project/projectGroups';
import { type Fact, joinFacts } from '@/model/text/joinFacts';
import { getMachineAgentModels, modelInUse } from '@/projects/launch/agentModels';

/** Runtime, model, machine and folder of an agent. Machine and folder may be unknown. */
export function agentFacts(agent: Agent, machine: Machine | undefined, t: TFunction) {
  const runtime = agent.runtimeAdapter;
  const models = getMachineAgentModels(machine, runtime);
  // The order of these keys is the order in the summary, which uses `Object.values`. Without a
  // runtime the agent's `modelId` is not passed on, so a stored `big` shows as the default model.
  // The agent's own `machineName` wins over the machine's name.
  return {
    runtime: runtime ? getAgentDisplayName(runtime) : t('agents_unconfigured'),
    model: modelInUse(models, runtime && agent.modelId, t).modelLabel,
    machine: joinFacts(agent.machineName || machine?.name, sharedBy(machine, t)),
    folder: getProjectDirName(agent.workDir),
  };
}

/** The facts about an agent in one line: runtime, model, machine, folder, session mode and access. */
export function summarizeAgent(agent: Agent, machine: Machine | undefined, t: TFunction): Fact[] {
  const { permissionPolicy: policy } = agent;
  // The file access is named only if the policy doesn't amount to `native-full`.
  return [
    ...Object.values(agentFacts(agent, machine, t)),
    t(`session_mode_${agent.sessionMode}`),
    managedAgentExecutionMode(policy) === 'native-full'
      ? t('agents_run_access_full')
      : fileAccessText(policy.fileAccess, t),
  ];
}
