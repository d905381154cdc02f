import { getAgentDisplayName } from '@/model/agent/agentDisplay';
import type { Machine, MachineAgentInfo, MachineAgentModel } from '@/model/machine/machine';

type Models = readonly MachineAgentModel[];
type ModelId = string | null | undefined;
type WithAgents = Pick<Machine, 'agents'> | null | undefined;

/** The greatest number of models that are shown side by side. */
export const INLINE_MODEL_LIMIT = 10;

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

/** Whether the model stands for the agent's default, which is stored as null. */
export const isDefaultModel = (model: MachineAgentModel): boolean =>
  model.isDefault === true || model.id === 'default';

export const hasDefaultModel = (models: Models): boolean => models.some(isDefaultModel);

/**
 * The model to use if none is chosen. Unlike in `isDefaultModel`, the id "default" doesn't mark a model as
 * the default.
 */
export const getDefaultModel = (models: Models): MachineAgentModel | undefined =>
  models.find(({ isDefault }) => isDefault) ?? models[0];

export const findModel = (models: Models, modelId: ModelId): MachineAgentModel | undefined =>
  modelId ? models.find(({ id }) => id === modelId) : undefined;

/** Undefined only if the agent lists no models. */
export const resolveModel = (models: Models, modelId: ModelId): MachineAgentModel | undefined =>
  findModel(models, modelId) ?? getDefaultModel(models);

export const resolveModelId = (models: Models, modelId: ModelId): string | undefined =>
  resolveModel(models, modelId)?.id;

export const isModelSelected = (model: MachineAgentModel, selectedId: ModelId): boolean =>
  selectedId ? selectedId === model.id : isDefaultModel(model);

export const modelSelectionValue = (model: MachineAgentModel): string | null =>
  isDefaultModel(model) ? null : model.id;

export const shouldUseCollapsedModelSelector = (choices: number): boolean =>
  choices > INLINE_MODEL_LIMIT;

/** The model's id stands in for the name if the machine reports none. */
export const modelName = (model: MachineAgentModel): string => model.name || model.id;

export function getModelDisplayName(models: Models, modelId: ModelId): string | undefined {
  const model = resolveModel(models, modelId);
  return model ? modelName(model) : modelId || undefined;
}

/** Leaves out the agent's name if the model's name contains it. */
export function buildAgentModelLabel(agentLabel: string, modelLabel?: string | null): string {
  if (!modelLabel) return agentLabel;
  const namesAgent = modelLabel.toLowerCase().includes(agentLabel.trim().toLowerCase());
  return namesAgent ? modelLabel : `${agentLabel} ${modelLabel}`;
}
