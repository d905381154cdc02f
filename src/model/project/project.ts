/** A working directory on one machine, as the service lists it. */
export interface Project {
  id: string;
  machineId: string;
  machineName: string;
  machineOnline: boolean;
  /** Unique per machine. */
  workDir: string;
  displayName: string;
  lastActivityAt: string;
  createdAt: string;
  updatedAt: string;
  /** Only the service reports this field and the next ones. The local database does not store them. */
  defaultAgentType?: string | null;
  defaultModelId?: string | null;
  fileBrowserRef?: string;
}

/** The agent and model with which voice calls, automations and new conversations in the project start. */
export interface ProjectDefaults {
  defaultAgentType: string;
  /** Null: the agent's own default. */
  defaultModelId: string | null;
}
