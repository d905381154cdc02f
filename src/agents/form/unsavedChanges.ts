import { keepEdits } from '@/model/value/keepEdits';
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

/** Treats machine, runtime, folder and model as one value, because they depend on each other. */
const grouped = ({ machineId, runtimeAdapter, workDir, modelId, ...rest }: AgentFormValues) => ({
  ...rest,
  place: { machineId, runtimeAdapter, workDir, modelId },
});

/** The values of a newer version, with the person's edits. */
export function withEdits(newer: AgentFormValues, { values, unedited }: EditedAgent) {
  const { place, ...rest } = keepEdits(grouped(newer), grouped(values), grouped(unedited));
  return { ...rest, ...place };
}
