import type { MachineAgentModel } from '@/model/machine/machine';
import { findModel, hasDefaultModel, modelSelectionValue } from '@/projects/launch/agentModels';

const IMPLICIT_DEFAULT = '__desktop_implicit_default__';

/** The models of an agent, with a default before them where the agent names none itself. */
export function buildDesktopLaunchModelOptions(
  models: readonly MachineAgentModel[],
  defaultLabel: string,
): readonly MachineAgentModel[] {
  if (models.length === 1 || hasDefaultModel(models)) return models;
  return [{ id: IMPLICIT_DEFAULT, name: defaultLabel, isDefault: true }, ...models];
}

/** Null: the default model. An explicit null is a choice; only an absent one leaves it to memory. */
export function selectDesktopLaunchModel(
  models: readonly MachineAgentModel[],
  explicit: string | null | undefined,
  remembered: string | null,
): string | null {
  const wanted = explicit === undefined ? remembered : explicit;
  const model = wanted ? findModel(models, wanted) : undefined;
  return model ? modelSelectionValue(model) : null;
}
