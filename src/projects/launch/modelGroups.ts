import type { MachineAgentModel } from '@/model/machine/machine';
import { findModel, getFirstModel, modelName } from './agentModels';

export interface ModelGroup {
  heading?: 'model_selector_recent' | 'model_selector_all';
  models: readonly MachineAgentModel[];
}

/** With a search, the matches. Without a search, the default, the recent models and the others. */
export function groupModels(
  models: readonly MachineAgentModel[],
  recentIds: readonly string[],
  search: string,
): ModelGroup[] {
  const query = search.trim().toLowerCase();
  const matches = (model: MachineAgentModel) =>
    `${modelName(model)} ${model.description ?? ''}`.toLowerCase().includes(query);
  const first = getFirstModel(models);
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
