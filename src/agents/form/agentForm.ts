import { createStore } from 'zustand/vanilla';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { readable } from '@/model/screen/screenModel';
import {
  type AgentFormValues,
  draftOfValues,
  agentWorkspaceDraftSignature as signatureOf,
} from './agentDraft';
import { applyChoice, type FormChoice, withAutomaticChoices } from './formChoices';
import type { FormRules } from './formRules';
import type { FormSurroundings } from './formSurroundings';
import { newAgentValues, storedAgentValues } from './startingValues';
import { withEdits } from './unsavedChanges';

export interface AgentFormState {
  values: AgentFormValues;
  /** What the values would be if the person had done nothing. */
  unedited: AgentFormValues;
  around: FormSurroundings;
  /** The agent from which the values were taken; null for a new one. */
  stored: AgentWorkspaceDraft | null;
}

export type AgentForm = ReturnType<typeof createAgentForm>;

const NOTHING_AROUND: FormSurroundings = { machines: [], projects: [] };

/** The fields of a new agent, until it is told to `follow` a stored one. */
export function createAgentForm(rules: FormRules) {
  const beginning = newAgentValues(NOTHING_AROUND, rules);
  const store = createStore<AgentFormState>()(() => ({
    values: beginning,
    unedited: beginning,
    around: NOTHING_AROUND,
    stored: null,
  }));
  const { getState, setState } = store;
  let isInWorkDir = false;

  /** `workDir` is what its field shows. */
  function complete(
    values: AgentFormValues,
    around: FormSurroundings,
    { workDir } = values,
  ): AgentFormValues {
    const completed = withAutomaticChoices(values, around, rules);
    // Whoever is about to type into the empty field would type on behind the suggestion.
    return isInWorkDir && !workDir.trim() ? { ...completed, workDir } : completed;
  }

  return {
    ...readable(store),

    surround(around: FormSurroundings): void {
      const { stored, values, unedited, around: before } = getState();
      if (stored) {
        setState({ around });
        return;
      }
      // Right after the app's start, machines, projects and then their sessions are still coming in.
      const { machineId, runtimeAdapter } = unedited;
      const isSettled = machineId && runtimeAdapter && before.projects[0]?.agentType;
      const proposed = isSettled ? unedited : newAgentValues(around, rules);
      setState({
        around,
        values: complete(withEdits(proposed, { values, unedited }), around, values),
        unedited: withAutomaticChoices(proposed, around, rules),
      });
    },

    choose(choice: FormChoice): void {
      const { values, around, stored } = getState();
      const chosen = applyChoice(values, choice, around, rules);
      setState({ values: stored ? chosen : complete(chosen, around) });
    },

    /** The field of the directory has the focus. */
    enterWorkDir(): void {
      isInWorkDir = true;
    },

    /** An empty directory is suggested again. */
    leaveWorkDir(): void {
      isInWorkDir = false;
      const { values, around, stored } = getState();
      if (!stored) setState({ values: complete(values, around) });
    },

    /** Takes the values of a newer record, except for edits that are not `saved`. */
    follow(agent: AgentWorkspaceDraft, saved?: AgentWorkspaceDraft): void {
      const { stored, values, unedited, around } = getState();
      const newer = storedAgentValues(agent, around, rules);
      const isAllSaved = saved && signatureOf(draftOfValues(values)) === signatureOf(saved);
      const isKept = stored && !isAllSaved;
      setState({
        values: isKept ? withEdits(newer, { values, unedited: saved ?? unedited }) : newer,
        unedited: newer,
        stored: agent,
      });
    },

    /** Gives up what the person has changed. */
    discard(): void {
      setState(({ unedited }) => ({ values: unedited }));
    },
  };
}
