import type { TFunction } from 'i18next';
import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import type { Machine, MachineAgentInfo, MachineAgentModel } from '@/model/machine/machine';

type Models = readonly MachineAgentModel[];
type ModelId = string | null | undefined;
type WithAgents = Pick<Machine, 'agents'> | null | undefined;

/** The greatest number of models that are shown side by side. */
export const INLINE_MODEL_LIMIT = 10;

/** The id that this app gives to an agent's default if the machine doesn't list the default as a model. */
export const AGENT_DEFAULT = 'agent-default';

const NO_MODELS: Models = [];

export const getMachineAgentInfo = (
  machine: WithAgents,
  agentType: string,
): MachineAgentInfo | undefined => machine?.agents?.find(({ type }) => type === agentType);

export const getMachineAgentModels = (machine: WithAgents, agentType: string): Models =>
  getMachineAgentInfo(machine, agentType)?.models ?? NO_MODELS;

/** The agent's name as its machine reports it, or else the name of its type. */
export const getMachineAgentLabel = (machine: WithAgents, agentType: string): string =>
  getAgentDisplayName(agentType, getMachineAgentInfo(machine, agentType)?.display?.name);

export const findModel = (models: Models, modelId: ModelId): MachineAgentModel | undefined =>
  modelId ? models.find(({ id }) => id === modelId) : undefined;

/** The model that the agent uses if none is chosen. Undefined if the machine doesn't say which one it is. */
export const getDefaultModel = (models: Models): MachineAgentModel | undefined =>
  models.find(({ isDefault }) => isDefault) ?? findModel(models, 'default');

/** The model at the top of a selector: the default, or else the first one. */
export const getFirstModel = (models: Models): MachineAgentModel | undefined =>
  getDefaultModel(models) ?? models[0];

/** The model that a launch on the phone selects. Undefined only if the agent lists no models. */
export const resolveModelId = (models: Models, modelId: ModelId): string | undefined =>
  (findModel(models, modelId) ?? getFirstModel(models))?.id;

/** What is stored if this model is selected: null for the agent's default, so that a new default is followed. */
export const modelSelectionValue = (models: Models, model: MachineAgentModel): string | null =>
  model === getDefaultModel(models) ? null : model.id;

export const shouldUseCollapsedModelSelector = (choices: number): boolean =>
  choices > INLINE_MODEL_LIMIT;

/** The model's id stands in for the name if the machine reports none. */
export const modelName = (model: MachineAgentModel): string => model.name || model.id;

/** The model with which a session or a named agent runs. */
export interface ModelInUse {
  /** Sent with each message. Undefined if the agent itself has to choose. */
  modelId: string | undefined;
  /** The machine's description of the model. Undefined if the machine doesn't list the model. */
  currentModel: MachineAgentModel | undefined;
  modelLabel: string;
}

/**
 * Without a choice, the agent's default is used. The default also replaces a chosen model that `models` lacks, because
 * the machine would refuse this model. But it does so only if `isListCurrent`: an old list may lack a model that was
 * just chosen on another device.
 */
export function modelInUse(
  models: Models,
  choice: ModelId,
  t: TFunction,
  isListCurrent = false,
): ModelInUse {
  const namesDefault = choice === 'default' || choice === AGENT_DEFAULT;
  const isRetired =
    isListCurrent && models.length > 0 && !namesDefault && !findModel(models, choice);
  const chosenId = isRetired ? undefined : choice;
  const currentModel = chosenId ? findModel(models, chosenId) : getDefaultModel(models);
  const isDefault = !chosenId || namesDefault;
  const unlistedName = isDefault ? t('agents_default_model') : chosenId;
  return {
    modelId: chosenId || currentModel?.id,
    currentModel,
    modelLabel: currentModel ? modelName(currentModel) : unlistedName,
  };
}

/**
 * Leaves out the agent's name if the model's name contains it. Where the app shows an agent with its model, it shows
 * both names: see `projects/launch/ProjectDefaultsCard.tsx`.
 */
export function buildAgentModelLabel(agentLabel: string, modelLabel?: string | null): string {
  if (!modelLabel) return agentLabel;
  const namesAgent = modelLabel.toLowerCase().includes(agentLabel.trim().toLowerCase());
  return namesAgent ? modelLabel : `${agentLabel} ${modelLabel}`;
}
