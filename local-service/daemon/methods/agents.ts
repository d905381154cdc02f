import { stat } from 'node:fs/promises';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { MachineError } from '../../errors';
import type { Daemon } from '../daemon';
import type { Methods } from '../method';

/** The AI tools that are installed on the machine. */
export const agentMethods: Methods = {
  'agents.refresh': (_params, daemon) => daemon.detectAgents(),

  'models.refresh': () => ({}),

  /** An agent that uses the agent client protocol has modes, but no models to choose from. */
  'agent.session-options.get': ({ sessionId }: { sessionId: string }, daemon, caller) => {
    daemon.requireSession(sessionId, caller);
    const modes = [
      { id: 'ask', name: 'Ask' },
      { id: 'code', name: 'Code' },
    ];
    return { models: [], modes };
  },

  'agent.workspace.validate': async (draft: Partial<AgentWorkspaceDraft>, daemon) => {
    await daemon.waitBeats(30);
    const fault = await findFault(draft, daemon);
    if (fault) throw new MachineError(`agent_validation_${fault}`);
    return { ready: true };
  },
};

async function findFault(draft: Partial<AgentWorkspaceDraft>, daemon: Daemon) {
  const { workDir, runtimeAdapter, modelId, sessionMode } = draft;
  if (!workDir || !runtimeAdapter) return 'invalid_configuration';
  const place = await daemon.files.locate(workDir).catch(() => null);
  if (!place) return 'workdir_not_found';
  if (!(await stat(place)).isDirectory()) return 'workdir_not_directory';

  const installed = daemon.installedAgents ?? daemon.service.machine.record().agents;
  const runtime = installed?.find(({ type }) => type === runtimeAdapter);
  if (!runtime) return 'runtime_unavailable';
  if (runtime.authState === 'required') return 'runtime_auth_required';
  if (sessionMode === 'manager' && !runtime.supportsManagerMode) return 'manager_unavailable';
  if (modelId && !runtime.models?.some(({ id }) => id === modelId)) return 'model_unavailable';
  return null;
}
