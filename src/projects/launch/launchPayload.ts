import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';

export type SessionMode = SessionLaunchPayload['sessionMode'];

interface LaunchChoice {
  machineId: string;
  agentType: string;
  workDir: string;
  sessionMode: SessionMode;
  modelId?: string | null;
}

/** A manager's workers start with the manager's own agent and model. */
export function buildSessionLaunchPayload(choice: LaunchChoice): SessionLaunchPayload {
  const { agentType, sessionMode } = choice;
  const machineId = choice.machineId.trim();
  const workDir = choice.workDir.trim();
  if (!machineId || !workDir) throw new Error('project_context_required');
  const modelId = choice.modelId || null;
  return {
    machineId,
    agentType,
    workDir,
    sessionMode,
    ...(modelId && { modelId }),
    ...(sessionMode === 'manager' && {
      managerConfig: { defaultWorkerAgentType: agentType, defaultWorkerModelId: modelId },
      managerDefaultWorkerAgentType: agentType,
      managerDefaultWorkerModelId: modelId,
    }),
  };
}
