import { deepEqual } from '@/model/value/deepEqual';
import {
  type AgentFormValues,
  draftOfValues,
  agentWorkspaceDraftSignature as signatureOf,
} from './agentDraft';

interface EditedAgent {
  values: AgentFormValues;
  /** The values without the person's edits. */
  unedited: AgentFormValues;
  /** A chosen picture that is not saved yet. */
  avatar?: unknown;
}

/** Whether closing the form would lose edits. */
export const hasUnsavedChanges = ({ values, unedited, avatar }: EditedAgent): boolean =>
  !!avatar || signatureOf(draftOfValues(values)) !== signatureOf(draftOfValues(unedited));

/** Where an agent runs, and with what. */
export const placeOf = ({ machineId, runtimeAdapter, workDir, modelId }: AgentFormValues) => ({
  machineId,
  runtimeAdapter,
  workDir,
  modelId,
});

/** A folder and a runtime belong to a machine, and a model belongs to a runtime. */
const OWNERS: { [Name in keyof AgentFormValues]?: keyof AgentFormValues } = {
  workDir: 'machineId',
  runtimeAdapter: 'machineId',
  modelId: 'runtimeAdapter',
};

/**
 * The values of a newer version of a stored agent, with the person's edits. For example, if another device has moved
 * the agent to another machine, a folder on the old machine is no edit any more.
 */
export function withEdits(
  newer: AgentFormValues,
  { values, unedited }: EditedAgent,
): AgentFormValues {
  const isEdited = (name: keyof AgentFormValues): boolean => {
    const owner = OWNERS[name];
    if (owner && isEdited(owner)) return true;
    if (owner && newer[owner] !== unedited[owner]) return false;
    return !deepEqual(values[name], unedited[name]);
  };
  const names = Object.keys(newer) as (keyof AgentFormValues)[];
  const edits = names.filter(isEdited).map((name) => [name, values[name]]);
  return { ...newer, ...Object.fromEntries(edits) };
}
