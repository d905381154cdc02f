import { deepEqual } from '@/model/value/deepEqual';
import { isRecord } from '@/model/value/isRecord';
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

/** For example, a folder and a runtime belong to a machine, and an agent's rights to its execution mode. */
const OWNERS: Readonly<Record<string, string>> = {
  workDir: 'machineId',
  runtimeAdapter: 'machineId',
  modelId: 'runtimeAdapter',
  fileAccess: 'executionMode',
  externalCapabilities: 'executionMode',
};

/**
 * The values of a newer version of a stored agent, with the person's edits. For example, if another device has moved
 * the agent to another machine, a folder on the old machine is no edit any more. Each permission is merged on its own, so
 * that an edit of one permission does not restore another one, which was changed elsewhere.
 */
export function withEdits<Values extends object>(
  newer: Values,
  { values, unedited }: { values: Values; unedited: Values },
): Values {
  const ownerOf = (name: keyof Values) => OWNERS[name as string] as keyof Values | undefined;
  const isEdited = (name: keyof Values | undefined): boolean => {
    if (name === undefined) return false;
    const owner = ownerOf(name);
    if (isEdited(owner)) return true;
    if (owner && newer[owner] !== unedited[owner]) return false;
    return !deepEqual(values[name], unedited[name]);
  };
  const names = Object.keys(newer) as (keyof Values)[];
  const edits = names.filter(isEdited).map((name) => {
    const [theirs, mine, before] = [newer[name], values[name], unedited[name]];
    const hasParts = isRecord(theirs) && isRecord(mine) && isRecord(before);
    const isWhole = !hasParts || isEdited(ownerOf(name));
    return [name, isWhole ? mine : withEdits(theirs, { values: mine, unedited: before })];
  });
  return { ...newer, ...Object.fromEntries(edits) };
}
