import type { MachineAgentModel } from '@/model/machine/machine';
import {
  findModel,
  getDefaultModel,
  hasDefaultModel,
  isModelSelected,
  modelName,
  modelSelectionValue,
} from './agentModels';

const IMPLICIT_DEFAULT_ID = '__vantorel_implicit_default__';

export interface ModelChoice extends MachineAgentModel {
  selected: boolean;
  /** What choosing it reports. */
  value: string | null;
}

/**
 * What a selector offers. With a `defaultLabel` the agent's default can be chosen, as null; where
 * none of several models is that default, a choice with this label stands for it.
 */
export function listModelChoices(
  models: readonly MachineAgentModel[],
  selectedId: string | null | undefined,
  defaultLabel?: string,
): ModelChoice[] {
  if (defaultLabel === undefined) {
    return models.map((model) => ({
      ...model,
      selected: model.id === selectedId,
      value: model.id,
    }));
  }
  const implicit = { id: IMPLICIT_DEFAULT_ID, name: defaultLabel, isDefault: true };
  const offered = models.length > 1 && !hasDefaultModel(models) ? [implicit, ...models] : models;
  return offered.map((model) => ({
    ...model,
    selected: isModelSelected(model, selectedId),
    value: modelSelectionValue(model),
  }));
}

export interface ModelGroup {
  heading?: 'model_selector_recent' | 'model_selector_all';
  models: readonly MachineAgentModel[];
}

/** A searchable list: the matches, or without a search the default, the recent ones and the rest. */
export function groupModels(
  models: readonly MachineAgentModel[],
  recentIds: readonly string[],
  search: string,
): ModelGroup[] {
  const query = search.trim().toLowerCase();
  const matches = (model: MachineAgentModel) =>
    `${modelName(model)} ${model.description ?? ''}`.toLowerCase().includes(query);
  const first = getDefaultModel(models);
  const rest = models.filter((model) => model !== first);
  const recent = recentIds.flatMap((id) => findModel(rest, id) ?? []);
  const groups: ModelGroup[] = query
    ? [{ models: models.filter(matches) }]
    : [
        { models: first ? [first] : [] },
        { heading: 'model_selector_recent', models: recent },
        { heading: 'model_selector_all', models: rest.filter((model) => !recent.includes(model)) },
      ];
  return groups.filter((group) => group.models.length > 0);
}
