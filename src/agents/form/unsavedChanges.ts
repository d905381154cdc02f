import { keepEdits } from '@/model/value/keepEdits';
import {
  type AgentFormValues,
  draftOfValues,
  agentWorkspaceDraftSignature as signatureOf,
} from './agentDraft';

interface EditedAgent {
  values: AgentFormValues;
  /** What the values would be if the person had done nothing. */
  unedited: AgentFormValues;
  /** Another picture that waits to be saved. */
  avatar?: unknown;
}

/** Whether something that the person has changed would be lost with the form. */
export const hasUnsavedChanges = ({ values, unedited, avatar }: EditedAgent): boolean =>
  !!avatar || signatureOf(draftOfValues(values)) !== signatureOf(draftOfValues(unedited));

/** A model means nothing without its runtime, nor a folder without its machine. */
const grouped = ({ machineId, runtimeAdapter, workDir, modelId, ...rest }: AgentFormValues) => ({
  ...rest,
  place: { machineId, runtimeAdapter, workDir, modelId },
});

/** The values of a newer record, with what the person has changed. */
export function withEdits(newer: AgentFormValues, { values, unedited }: EditedAgent) {
  const { place, ...rest } = keepEdits(grouped(newer), grouped(values), grouped(unedited));
  return { ...rest, ...place };
}
