import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY } from '@/model/agent/permissionPolicy';

/** What sets apart the agents that show the editor's rarer parts, by their ids. */
export const SPECIAL_AGENTS = {
  agent_reader: {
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
    displayName: '项目总管',
    description: '拆分任务，分给其他智能体并跟进',
    systemPrompt: '先列出计划，再分派任务。',
    runtimeAdapter: 'claude',
    modelId: 'large',
    sessionMode: 'manager',
    managerConfig: { defaultWorkerAgentType: 'claude', defaultWorkerModelId: 'large' },
  },
} satisfies Record<string, Partial<AgentWorkspaceDraft>>;
