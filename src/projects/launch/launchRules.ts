import { isMachineReachable } from '@/machines/presence/isMachineReachable';
import { isLaunchableAgentType } from '@/model/agent/agentAvailability';
import type { Machine, MachineAgentModel } from '@/model/machine/machine';
import type { ProjectGroup } from '@/model/project/projectGroups';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';
import { findModel, getDefaultModel, modelSelectionValue, resolveModelId } from './agentModels';
import { getLastLaunch, getLastPreferredModel } from './launchMemory';

// What a new session can be started with, and what is selected at first. The phone creates a draft
// session, and always chooses one of the models that the agent lists. The desktop asks the machine to
// start the session at once. There the person can leave the choice of the model to the agent, which is
// stored as null.

type Models = readonly MachineAgentModel[];
type ModelId = string | null | undefined;

/** Offered on the phone if no agent of an unreachable machine is known. */
const FALLBACK_LAUNCH_AGENT = 'codex';

export const getDesktopLaunchAgents = (machine?: Pick<Machine, 'agentList'>): string[] =>
  machine?.agentList.filter(isLaunchableAgentType) ?? [];

/** Empty if the machine is reachable and has no agent: the person then has to install one first. */
export function getLaunchAgents(
  machine: Pick<Machine, 'agentList' | 'online' | 'remoteAccessDisabledAt'>,
): string[] {
  const offered = getDesktopLaunchAgents(machine);
  return offered.length > 0 || isMachineReachable(machine) ? offered : [FALLBACK_LAUNCH_AGENT];
}

interface Candidates {
  agentList: readonly string[];
  initialAgentType?: string | null;
  lastAgentType?: string | null;
}

export function resolveInitialLaunchAgent(candidates: Candidates): string {
  const { agentList, initialAgentType, lastAgentType } = candidates;
  return (
    [initialAgentType, lastAgentType].find((type) => type && agentList.includes(type)) ??
    // "pi" is the service's own agent, which a person can't start.
    agentList.find((type) => type !== 'pi') ??
    FALLBACK_LAUNCH_AGENT
  );
}

/** The wanted agent, if it is offered; otherwise the agent of the last launch on the machine. */
export const startingAgent = (
  machineId: string,
  agentList: readonly string[],
  wanted: string | null | undefined,
): string =>
  resolveInitialLaunchAgent({
    agentList,
    initialAgentType: wanted,
    lastAgentType: getLastLaunch(machineId)?.agentType,
  });

/**
 * Null stands for the agent's default. If no model is given at all, the one that was last chosen for this
 * agent is selected.
 */
export function selectLaunchModel(
  machineId: string,
  agentType: string,
  models: Models,
  wanted?: ModelId,
): string | undefined {
  const last = getLastLaunch(machineId);
  const lastModel = last?.agentType === agentType ? last.modelId : null;
  const remembered = getLastPreferredModel(machineId, agentType) ?? lastModel;
  return resolveModelId(models, wanted === undefined ? remembered : wanted);
}

/** On the desktop, null is a choice: the agent's default. It also replaces a model that isn't listed. */
export function selectDesktopLaunchModel(models: Models, wanted: string | null): string | null {
  const model = findModel(models, wanted);
  return model ? modelSelectionValue(models, model) : null;
}

/** The agent and model that are set for the project, or else those of its latest session. */
export const desktopProjectLaunchDefaults = (
  project: ProjectGroup,
): Pick<ProjectLaunchContext, 'preferredAgentType' | 'preferredModelId'> =>
  project.defaultAgentType
    ? { preferredAgentType: project.defaultAgentType, preferredModelId: project.defaultModelId }
    : { preferredAgentType: project.latestAgentType, preferredModelId: project.latestModelId };

export interface ModelChoice extends MachineAgentModel {
  selected: boolean;
  /** The value that a press selects. Null stands for the agent's default, if that can be chosen. */
  value: string | null;
}

const withDefaultChoice = (models: Models, selectedId: ModelId): ModelChoice[] =>
  models.map((model) => ({
    ...model,
    selected: model === (selectedId ? findModel(models, selectedId) : getDefaultModel(models)),
    value: modelSelectionValue(models, model),
  }));

/**
 * The choices of the phone's selector. With a `defaultLabel`, the agent's default can be chosen too. If
 * none of several models is that default, a choice with this label is added. A selected model that the machine
 * doesn't list stays selected, and is shown by its id.
 */
export function listModelChoices(
  models: Models,
  selectedId: ModelId,
  defaultLabel?: string,
): ModelChoice[] {
  if (defaultLabel === undefined) {
    return models.map((model) => ({
      ...model,
      selected: model.id === selectedId,
      value: model.id,
    }));
  }
  const implicit = { id: '__vantorel_implicit_default__', name: defaultLabel, isDefault: true };
  const lacksDefault = models.length > 1 && !getDefaultModel(models);
  const unlisted =
    selectedId && !findModel(models, selectedId) ? [{ id: selectedId, name: selectedId }] : [];
  return withDefaultChoice(
    [...(lacksDefault ? [implicit] : []), ...models, ...unlisted],
    selectedId,
  );
}

/**
 * Adds a choice for the agent's default if none of the models is that default. On the desktop, the choice
 * is added even if the agent lists no models.
 */
export function buildDesktopLaunchModelOptions(models: Models, defaultLabel: string): Models {
  const implicit = { id: '__desktop_implicit_default__', name: defaultLabel, isDefault: true };
  return models.length === 1 || getDefaultModel(models) ? models : [implicit, ...models];
}

export const listDesktopModelChoices = (
  models: Models,
  selectedId: ModelId,
  defaultLabel: string,
): ModelChoice[] =>
  withDefaultChoice(buildDesktopLaunchModelOptions(models, defaultLabel), selectedId);
