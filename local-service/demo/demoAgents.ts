import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY } from '@/model/agent/permissionPolicy';
import type { AgentSeed } from '../state/agents';
import type { ServiceState } from '../state/state';
import type { Colour } from './palettePng';
import { robotPng } from './robotPng';
import type { Say } from './say';

type DemoAgent = Omit<AgentSeed, 'machineId' | 'workDir'> & { colour: Colour };

/**
 * By id, the newest last. The editor shows some settings only for agents with restricted access, like the
 * first one, or only for managers, like the second one.
 */
const demoAgents = (say: Say): Record<string, DemoAgent> => ({
  agent_reader: {
    colour: [5, 150, 105],
    displayName: say('文档助手', 'Docs reader'),
    description: say(
      '按文档回答问题，不改动任何内容',
      'Answers from the documents, and changes nothing',
    ),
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
    displayName: say('项目总管', 'Project lead'),
    description: say(
      '拆分任务，分给其他智能体并跟进',
      'Splits the work, hands it to other agents and follows up',
    ),
    systemPrompt: say('先列出计划，再分派任务。', 'Write a plan first, then hand out the tasks.'),
    runtimeAdapter: 'claude',
    modelId: 'large',
    sessionMode: 'manager',
    managerConfig: { defaultWorkerAgentType: 'claude', defaultWorkerModelId: 'large' },
  },
  agent_helper: {
    colour: [37, 99, 235],
    displayName: say('代码助手', 'Code helper'),
    description: say(
      '回答代码问题，帮忙看提交',
      'Answers questions about the code and looks at commits',
    ),
    runtimeAdapter: 'claude',
  },
  agent_writer: {
    colour: [147, 51, 234],
    displayName: say('发布助手', 'Release writer'),
    description: say(
      '把一周的提交整理成更新说明',
      'Turns the commits of a week into release notes',
    ),
    runtimeAdapter: 'codex',
  },
});

export function addDemoAgents(
  { agents, pictures }: ServiceState,
  userId: string,
  place: Pick<AgentWorkspaceDraft, 'machineId' | 'workDir'>,
  say: Say,
): void {
  for (const [id, { colour, ...seed }] of Object.entries(demoAgents(say))) {
    agents.seed(userId, { ...place, ...seed }, id);
    agents.change(userId, id, { avatar: pictures.add(robotPng(colour), 'image/png') });
  }
}
