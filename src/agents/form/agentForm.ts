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
  /** The values without the person's edits. */
  unedited: AgentFormValues;
  around: FormSurroundings;
  /** The stored agent that the form edits; null for a new one. */
  stored: AgentWorkspaceDraft | null;
}

export type AgentForm = ReturnType<typeof createAgentForm>;

const NOTHING_AROUND: FormSurroundings = { machines: [], projects: [] };

/** The model of an agent's form. It begins with a new agent. `follow` makes it edit a stored one. */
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

  /** Fills in what can be chosen automatically. `workDir` is the text that its field shows now. */
  function complete(
    values: AgentFormValues,
    around: FormSurroundings,
    { workDir } = values,
  ): AgentFormValues {
    const completed = withAutomaticChoices(values, around, rules);
    // While the field has the focus, it stays empty. Otherwise the person would type after a
    // suggested path.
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
      // Right after the app has started, machines, projects and sessions arrive one after the
      // other. Until all are there, the starting values are chosen again.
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

    /** Call this when the field of the directory gets the focus. */
    enterWorkDir(): void {
      isInWorkDir = true;
    },

    /** Call this when the field loses the focus. An empty directory is then filled in again. */
    leaveWorkDir(): void {
      isInWorkDir = false;
      const { values, around, stored } = getState();
      if (!stored) setState({ values: complete(values, around) });
    },

    /** Shows a newer version of the agent, but keeps edits that are not in `saved`. */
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

    /** Removes the person's edits. */
    discard(): void {
      setState(({ unedited }) => ({ values: unedited }));
    },
  };
}
