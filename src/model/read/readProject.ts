import type { Project } from '@/model/project/project';
import * as read from '@/model/read/fields';

/** Machine and folder are required, because together they identify a project, as its id does. */
export const readProject = read.record<Project>({
  id: read.id,
  machineId: read.id,
  workDir: read.needed(read.path),
  machineName: read.lineOrEmpty,
  machineOnline: read.orElse(read.flag, false),
  displayName: read.lineOrEmpty,
  lastActivityAt: read.timeOrEmpty,
  createdAt: read.timeOrEmpty,
  updatedAt: read.timeOrEmpty,
  defaultAgentType: read.nullable(read.text),
  defaultModelId: read.nullable(read.text),
  fileBrowserRef: read.text,
});
