import type { MachineAgentModel } from '@/model/machine/machine';
import { AGENT_DEFAULT } from '@/projects/launch/agentModels';
import type { ChatFacts } from './chatSession';

type ModelFacts = Pick<
  ChatFacts,
  'models' | 'currentModel' | 'modelId' | 'modelLabel' | 'followsAgentModel'
>;

/**
 * The models in a chat's selector, and the selected one. A session may use a model that the machine doesn't list,
 * or the agent's unnamed default. Then this model comes first, so that the selector always shows what is in use.
 */
export function modelChoices(facts: ModelFacts) {
  const { models, currentModel, modelId = AGENT_DEFAULT, modelLabel, followsAgentModel } = facts;
  if (followsAgentModel) return { choices: models };
  const current: MachineAgentModel = { id: modelId, name: modelLabel };
  const isListed = !!currentModel || models.length === 0;
  return { choices: isListed ? models : [current, ...models], selectedId: modelId };
}
