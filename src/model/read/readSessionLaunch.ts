import * as read from '@/model/read/fields';
import { readManagerConfig } from '@/model/read/readSession';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';

export const readSessionLaunch = read.record<SessionLaunchPayload>({
  machineId: read.id,
  agentType: read.id,
  workDir: read.id,
  sessionMode: read.orElse(read.oneOf('standard', 'manager'), 'standard'),
  modelId: read.text,
  title: read.text,
  managerConfig: readManagerConfig,
  managerDefaultWorkerAgentType: read.nullable(read.text),
  managerDefaultWorkerModelId: read.nullable(read.text),
});
