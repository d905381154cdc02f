import type { Agent, AgentSessionLink } from '@/model/agent/agent';
import {
  parseManagedAgentPermissionPolicy,
  resolveManagedAgentPermissionPolicy,
} from '@/model/agent/permissionPolicy';
import * as read from '@/model/read/fields';
import { readAvatar } from '@/model/read/readAvatar';
import { readActivationMode } from '@/model/read/readRoom';
import { readManagerConfig } from '@/model/read/readSession';

const readSessionLink = read.record<AgentSessionLink>({
  id: read.id,
  machineId: read.textOrEmpty,
  lastActivityAt: read.timeOrEmpty,
  title: read.textOrEmpty,
  room: read.record<NonNullable<AgentSessionLink['room']>>({
    roomId: read.id,
    roomName: read.textOrEmpty,
    status: read.textOrEmpty,
    activationMode: readActivationMode,
  }),
});

/**
 * Includes the settings that this app does not know. Otherwise, saving the configuration would delete these
 * settings. The known settings come first and in a fixed order, because configurations are compared as JSON
 * texts.
 */
export function readWholeManagerConfig(value: unknown) {
  const known = readManagerConfig(value);
  return known && { ...known, ...(value as object), ...known };
}

const readFields = read.record<Agent>({
  id: read.id,
  displayName: read.textOrEmpty,
  description: read.textOrEmpty,
  avatar: read.orNull(readAvatar),
  systemPrompt: read.textOrEmpty,
  machineId: read.textOrEmpty,
  machineName: read.text,
  runtimeAdapter: read.textOrEmpty,
  workDir: read.textOrEmpty,
  modelId: read.orNull(read.text),
  sessionMode: read.orElse(read.oneOf('standard', 'manager'), 'standard'),
  managerConfig: read.orNull(readWholeManagerConfig),
  permissionPolicy: resolveManagedAgentPermissionPolicy,
  isEditable: read.orElse(read.flag, true),
  availability: read.textOrEmpty,
  repairAction: read.orNull(read.oneOf('retry', 'configure')),
  pinnedAt: read.orNull(read.time),
  updatedAt: read.timeOrEmpty,
  sessions: read.listOrEmpty(readSessionLink),
});

export function readAgent(value: unknown): Agent | undefined {
  const agent = readFields(value);
  if (!agent) return undefined;
  // Agents that were stored before permissions existed have none, and can be edited.
  const { permissionPolicy: policy } = value as { permissionPolicy?: unknown };
  const isReadable = policy == null || parseManagedAgentPermissionPolicy(policy) !== null;
  return { ...agent, isEditable: agent.isEditable && isReadable };
}
