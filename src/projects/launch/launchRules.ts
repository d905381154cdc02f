import { isLaunchableAgentType } from '@/model/agent/agentAvailability';
import type { Machine, MachineAgentModel } from '@/model/machine/machine';
import type { ProjectGroup } from '@/model/project/projectGroups';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';
import {
  findModel,
  hasDefaultModel,
  isModelSelected,
  modelSelectionValue,
  resolveModelId,
} from './agentModels';
import { getLastLaunch, getLastPreferredModel } from './launchMemory';

// What a new session may be started with, and what it starts with unless the person chooses. The phone
// makes a draft, and always names a model that the agent lists. The desktop has the machine start the
// session at once, and may leave the model to the agent, which is stored as null.

type Models = readonly MachineAgentModel[];
type ModelId = string | null | undefined;

/** Offered on the phone where a machine reports no agent that can be launched. */
const FALLBACK_LAUNCH_AGENT = 'codex';

export const getDesktopLaunchAgents = (machine?: Pick<Machine, 'agentList'>): string[] =>
  machine?.agentList.filter(isLaunchableAgentType) ?? [];

export function getLaunchAgents(machine: Pick<Machine, 'agentList'>): string[] {
  const offered = getDesktopLaunchAgents(machine);
  return offered.length > 0 ? offered : [FALLBACK_LAUNCH_AGENT];
}

interface Candidates {
  agentList: readonly string[];
  /** What the caller asks for. */
  initialAgentType?: string | null;
  /** The agent of the last launch on the machine. */
  lastAgentType?: string | null;
}

export function resolveInitialLaunchAgent(candidates: Candidates): string {
  const { agentList, initialAgentType, lastAgentType } = candidates;
  return (
    [initialAgentType, lastAgentType].find((type) => type && agentList.includes(type)) ??
    agentList.find((type) => type !== 'pi') ??
    FALLBACK_LAUNCH_AGENT
  );
}

/** Unless the caller asks for an agent that is offered, it is that of the last launch on the machine. */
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

/** On the phone, null asks for no particular model, as an absent wish does. */
export function selectLaunchModel(
  machineId: string,
  agentType: string,
  models: Models,
  wanted?: ModelId,
): string | undefined {
  const last = getLastLaunch(machineId);
  const lastModel = last?.agentType === agentType ? last.modelId : null;
  const remembered = getLastPreferredModel(machineId, agentType) ?? lastModel;
  return resolveModelId(models, wanted ?? remembered);
}

/** On the desktop, an explicit null is a choice; only an absent one leaves it to memory. */
export function selectDesktopLaunchModel(
  models: Models,
  explicit: ModelId,
  remembered: string | null,
): string | null {
  const model = findModel(models, explicit === undefined ? remembered : explicit);
  return model ? modelSelectionValue(model) : null;
}

/** The project's own choice of agent and model, or else that of its latest session. */
export const desktopProjectLaunchDefaults = (
  project: ProjectGroup,
): Pick<ProjectLaunchContext, 'preferredAgentType' | 'preferredModelId'> =>
  project.defaultAgentType
    ? { preferredAgentType: project.defaultAgentType, preferredModelId: project.defaultModelId }
    : { preferredAgentType: project.latestAgentType, preferredModelId: project.latestModelId };

export interface ModelChoice extends MachineAgentModel {
  selected: boolean;
  /** What choosing it reports: null for the agent's default, where that is a choice. */
  value: string | null;
}

const withDefaultChoice = (models: Models, selectedId: ModelId): ModelChoice[] =>
  models.map((model) => ({
    ...model,
    selected: isModelSelected(model, selectedId),
    value: modelSelectionValue(model),
  }));

/**
 * What the phone's selector offers. With a `defaultLabel` the agent's default can be chosen; where
 * none of several models is that default, a choice with this label stands for it.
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
  const lacksDefault = models.length > 1 && !hasDefaultModel(models);
  return withDefaultChoice(lacksDefault ? [implicit, ...models] : models, selectedId);
}

/** On the desktop such a choice also stands alone, where an agent lists no models. */
export function buildDesktopLaunchModelOptions(models: Models, defaultLabel: string): Models {
  const implicit = { id: '__desktop_implicit_default__', name: defaultLabel, isDefault: true };
  return models.length === 1 || hasDefaultModel(models) ? models : [implicit, ...models];
}

export const listDesktopModelChoices = (
  models: Models,
  selectedId: ModelId,
  defaultLabel: string,
): ModelChoice[] =>
  withDefaultChoice(buildDesktopLaunchModelOptions(models, defaultLabel), selectedId);
