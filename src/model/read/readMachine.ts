import type {
  AcpAuthMethod,
  ExternalAgentSession,
  Machine,
  MachineAgentInfo,
  MachineAgentModel,
  ManagedAgentProtection,
  ReasoningEffortOption,
} from '@/model/machine/machine';
import { machineStatusFields } from '@/model/machine/machineStatus';
import * as read from '@/model/read/fields';

type Part<Name extends keyof MachineAgentInfo> = NonNullable<MachineAgentInfo[Name]>;

export const readModel = read.record<MachineAgentModel>({
  id: read.id,
  name: read.textOrEmpty,
  description: read.text,
  provider: read.text,
  isDefault: read.flag,
  supportedReasoningEfforts: read.listOf(
    read.record<ReasoningEffortOption>({ id: read.id, name: read.text }),
  ),
  defaultReasoningEffort: read.text,
});

export const readModels = read.distinct(read.listOf(readModel), ({ id }) => id);

const readAgentInfo = read.record<MachineAgentInfo>({
  type: read.id,
  integration: read.text,
  display: read.record<Part<'display'>>({ name: read.text, version: read.text }),
  authState: read.text,
  runtime: read.record<Part<'runtime'>>({ compatibility: read.text, cliVersion: read.text }),
  config: read.record<Part<'config'>>({ status: read.text }),
  supportsManagerMode: read.flag,
  acpCapabilities: read.record<Part<'acpCapabilities'>>({
    listSessions: read.flag,
    loadSession: read.flag,
    resumeSession: read.flag,
    modelConfig: read.flag,
    permission: read.flag,
    fileRead: read.flag,
    fileWrite: read.flag,
    terminal: read.flag,
  }),
  acpAuthMethods: read.listOf(read.record<AcpAuthMethod>({ id: read.id, type: read.text })),
  managedAgentProtection: read.record<ManagedAgentProtection>({
    level: read.textOrEmpty,
    executableFingerprint: read.text,
    runtimeVersion: read.text,
    platform: read.text,
  }),
  models: readModels,
});

const readAgentList = read.distinct(read.listOf(read.text), (type) => type);

export const machineAgentsFields = {
  agentList: readAgentList,
  agents: read.distinct(read.listOf(readAgentInfo), ({ type }) => type),
};

export const readMachine = read.record<Machine>({
  ...machineStatusFields,
  ...machineAgentsFields,
  id: read.id,
  name: read.lineOrEmpty,
  os: read.textOrEmpty,
  agentList: read.orElse(readAgentList, []),
  online: read.orElse(read.flag, false),
  paired: read.orElse(read.flag, false),
  lastSeen: read.timeOrEmpty,
  autoUpgrade: read.orElse(machineStatusFields.autoUpgrade, 'none'),
  role: read.oneOf('owner', 'granted'),
  permission: read.oneOf('view', 'use', 'full', 'admin'),
  ownerName: read.text,
  sharedCount: read.count,
  sharedWith: read.listOf(read.text),
  pendingShareCount: read.count,
});

export const readExternalAgentSession = read.record<ExternalAgentSession>({
  agentSessionId: read.id,
  cwd: read.needed(read.nonEmptyText),
  title: read.text,
});
