import type { TFunction } from 'i18next';
import { managedAgentFileAccessKey } from '@/agents/permissionLabels';
import type { Agent } from '@/model/agent';
import { getAgentDisplayName } from '@/model/agentDisplay';
import type { Machine } from '@/model/machine';
import { managedAgentExecutionMode } from '@/model/permissionPolicy';
import { getProjectDirName } from '@/model/projectGroups';
import { getMachineAgentModels, getModelDisplayName } from '@/projects/launch/agentModels';

/** Runtime, model, place, session mode and access, in one line. */
export function summarizeAgent(agent: Agent, machine: Machine | undefined, t: TFunction): string {
  const { runtimeAdapter: runtime, permissionPolicy: policy } = agent;
  const model =
    runtime && getModelDisplayName(getMachineAgentModels(machine, runtime), agent.modelId);
  return [
    runtime ? getAgentDisplayName(runtime) : t('agents_unconfigured'),
    model || t('agents_default_model'),
    agent.machineName || machine?.name,
    getProjectDirName(agent.workDir),
    t(`session_mode_${agent.sessionMode}`),
    managedAgentExecutionMode(policy) === 'native-full'
      ? t('agents_run_access_full')
      : t(managedAgentFileAccessKey(policy.fileAccess)),
  ]
    .filter(Boolean)
    .join(' · ');
}
