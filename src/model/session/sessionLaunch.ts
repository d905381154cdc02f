import type { SessionManagerConfig } from '@/model/session/session';

/**
 * What a person chose for a new session. The fields for managers are present only in the mode "manager".
 */
export interface SessionLaunchPayload {
  machineId: string;
  agentType: string;
  workDir: string;
  sessionMode: 'standard' | 'manager';
  modelId?: string;
  title?: string;
  managerConfig?: SessionManagerConfig;
  managerDefaultWorkerAgentType?: string | null;
  managerDefaultWorkerModelId?: string | null;
}
