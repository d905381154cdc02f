import { MachineError } from '../../errors';
import type { Methods } from '../method';

/** The AI tools that are installed on the machine. */
export const agentMethods: Methods = {
  'agents.refresh': (_params, daemon) => daemon.detectAgents(),

  'models.refresh': () => ({}),

  'agent.workspace.validate': async ({ workDir }: { workDir: string }, { files }) => {
    await files.locate(workDir).catch(() => {
      throw new MachineError('agent_validation_workdir_not_found');
    });
    return { ready: true };
  },
};
