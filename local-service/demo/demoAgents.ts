import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY } from '@/model/agent/permissionPolicy';
import type { AgentSeed } from '../state/agents';
import type { ServiceState } from '../state/state';
import type { Colour } from './palettePng';
import { robotPng } from './robotPng';

type DemoAgent = Omit<AgentSeed, 'machineId' | 'workDir'> & { colour: Colour };

/** By their ids; the newest comes last. The first two show the editor's rarer parts. */
const AGENTS: Record<string, DemoAgent> = {
  agent_reader: {
    colour: [5, 150, 105],
    displayName: 'Docs reader',
    description: 'Answers from the documents, and changes nothing',
    runtimeAdapter: 'opencode',
    permissionPolicy: {
      ...DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY,
      fileAccess: 'workspace-read',
      externalCapabilities: {
        ...DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY.externalCapabilities,
        webSearch: true,
      },
    },
  },
  agent_manager: {
    colour: [217, 119, 6],
    displayName: '项目总管',
    description: '拆分任务，分给其他智能体并跟进',
    systemPrompt: '先列出计划，再分派任务。',
    runtimeAdapter: 'claude',
    modelId: 'large',
    sessionMode: 'manager',
    managerConfig: { defaultWorkerAgentType: 'claude', defaultWorkerModelId: 'large' },
  },
  agent_helper: {
    colour: [37, 99, 235],
    displayName: '代码助手',
    description: '回答代码问题，帮忙看提交',
    runtimeAdapter: 'claude',
  },
  agent_writer: {
    colour: [147, 51, 234],
    displayName: 'Release writer',
    description: 'Turns the commits of a week into release notes',
    runtimeAdapter: 'codex',
  },
};

export function addDemoAgents(
  { agents, pictures }: ServiceState,
  userId: string,
  place: Pick<AgentWorkspaceDraft, 'machineId' | 'workDir'>,
): void {
  for (const [id, { colour, ...seed }] of Object.entries(AGENTS)) {
    agents.seed(userId, { ...place, ...seed }, id);
    agents.change(userId, id, { avatar: pictures.add(robotPng(colour), 'image/png') });
  }
}
