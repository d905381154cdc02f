import { MachineError } from '../../errors';
import type { Methods } from '../method';

/** The AI tools that are installed on the machine. */
export const agentMethods: Methods = {
  'agents.refresh': (_params, daemon) => daemon.detectAgents(),

  'models.refresh': () => ({}),

  /** An agent behind the agent client protocol has modes, and no models of its own to choose from. */
  'agent.session-options.get': ({ sessionId }: { sessionId: string }, daemon, caller) => {
    daemon.requireSession(sessionId, caller);
    const modes = [
      { id: 'ask', name: 'Ask' },
      { id: 'code', name: 'Code' },
    ];
    return { models: [], modes };
  },

  'agent.workspace.validate': async ({ workDir }: { workDir: string }, { files }) => {
    await files.locate(workDir).catch(() => {
      throw new MachineError('agent_validation_workdir_not_found');
    });
    return { ready: true };
  },
};
