import type { TFunction } from 'i18next';
import { isViewOnly } from '@/machines/presence/machineOwnership';
import { sharedBy } from '@/machines/sharedBy';
import type { Agent } from '@/model/agent/agent';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import type { Machine, MachineAgentModel } from '@/model/machine/machine';
import type { RoomSessionBinding } from '@/model/room/room';
import type { Session } from '@/model/session/session';
import { canManageSession, effectiveModelId } from '@/model/session/sessionRules';
import { joinFacts } from '@/model/text/joinFacts';
import { AGENT_DEFAULT, getMachineAgentModels, modelInUse } from '@/projects/launch/agentModels';
import { sessionOwnerName } from '@/projects/session-row/describeSessionRow';
import { UNTITLED } from '@/projects/session-row/untitled';
import type { AgentSessionOptions } from './agentSessionOptions';

export interface ChatRecords {
  userId: string;
  session: Session | undefined;
  machine: Machine | undefined;
  /** The agent of the session, or else the agent that the room names. */
  agentIdentityId: string | undefined;
  managedAgentProfile: Agent | null;
  /** The session's link to a room. Undefined until it is known whether there is one. */
  linkedRoomBinding: RoomSessionBinding | null | undefined;
  sessionOptions: AgentSessionOptions | null;
  /** Whether the list of machines, with their models, was received over the current connection. */
  areMachinesCurrent: boolean;
}

/** What a chat shows about its session, and what it sends with a message. */
export function describeChat(records: ChatRecords, t: TFunction) {
  const { userId, session, machine, agentIdentityId, linkedRoomBinding: binding } = records;
  const canManage = !!session && canManageSession(session, userId);
  const agentType =
    session?.agentType ||
    records.managedAgentProfile?.runtimeAdapter ||
    (agentIdentityId ? 'codex' : 'claude');
  const roomLabel = agentIdentityId && joinFacts(binding?.agentDisplayName, binding?.room.name);
  const ownTitle = roomLabel || session?.title;
  const isNameless = !!session && (!agentIdentityId || binding !== undefined);

  const followsAgentModel = session?.modelSource === 'agent';
  const sessionModelId = session ? effectiveModelId(session) : undefined;
  const models = listModels(records, agentType, sessionModelId, t);
  // An agent that speaks the agent client protocol may offer models that the machine doesn't list.
  const isListCurrent =
    records.areMachinesCurrent && !!machine?.online && !agentType.startsWith('acp:');
  const { modelLabel, ...model } = modelInUse(models, sessionModelId, t, isListCurrent);
  const isManager = session?.sessionMode === 'manager' || agentType === 'manager';

  const readOnly = !!session && !canManage;
  const ownerName =
    sessionOwnerName(session) ||
    (session?.canManage === undefined ? '' : t('organization_member_unnamed'));
  const agentLabel = session || records.managedAgentProfile ? getAgentDisplayName(agentType) : '';

  return {
    canManage,
    readOnly,
    /**
     * Whether the files beside the chat can be changed, and handed to its agent. Otherwise they are
     * only shown, and saved as copies.
     */
    mayChangeFiles: canManage && !(machine && isViewOnly(machine)),
    /** The owner of somebody else's session; empty until the rights of this person are known. */
    ownerName,
    /** Who asks in the conversation, and who answers. */
    userName: readOnly ? ownerName : t('spaces_me'),
    agentName: records.managedAgentProfile?.displayName || agentLabel,
    /** Empty until the title is known. */
    title: ownTitle || (isNameless ? t(UNTITLED.header) : ''),
    hasTitle: !!ownTitle,
    agentType,
    agentLabel,
    sessionMode: session?.sessionMode ?? 'standard',
    isManager,
    workDir: session?.workDir ?? '',
    machineId: session?.machineId,
    machineName: joinFacts(machine?.name || session?.machineName, sharedBy(machine, t)),
    daemonInstallationId: machine?.daemonInstallationId,
    models,
    ...model,
    /** Empty until the session or its agent is known. */
    modelLabel: session || agentIdentityId ? modelLabel : '',
    followsAgentModel,
    /** The model that the session uses if it follows its agent. */
    agentModelLabel: modelInUse(models, session?.agentDefaultModelId, t, isListCurrent).modelLabel,
    canShowModelControl: models.length > 0,
    canOpenModelSelector: models.length > 0 && !isManager,
  };
}

/**
 * The session's own models come first, then those in the machine's record: an agent that speaks the agent
 * client protocol ("acp:…") may offer other models or modes in each session.
 */
function listModels(
  { machine, sessionOptions }: ChatRecords,
  agentType: string,
  sessionModelId: string | null | undefined,
  t: TFunction,
): readonly MachineAgentModel[] {
  const { models = [], modes = [] } = (agentType.startsWith('acp:') && sessionOptions) || {};
  if (models.length > 0) return models;
  if (modes.length === 0) return getMachineAgentModels(machine, agentType);
  const { modelId: id = AGENT_DEFAULT, modelLabel: name } = modelInUse([], sessionModelId, t);
  return [{ id, name, isDefault: !sessionModelId, supportedReasoningEfforts: modes }];
}
