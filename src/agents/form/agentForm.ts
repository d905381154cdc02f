import { createStore } from 'zustand/vanilla';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { readable } from '@/model/screen/screenModel';
import {
  type AgentFormValues,
  draftOfValues,
  agentWorkspaceDraftSignature as signatureOf,
} from './agentDraft';
import type { AvailablePlaces } from './availablePlaces';
import { applyChoice, type FormChoice, withAutomaticChoices } from './formChoices';
import type { FormRules } from './formRules';
import { newAgentValues, storedAgentValues } from './startingValues';
import { withEdits } from './unsavedChanges';

export interface AgentFormState {
  values: AgentFormValues;
  /** The values that the form would have without the person's edits. */
  unedited: AgentFormValues;
  available: AvailablePlaces;
  /** The stored agent that the form edits; null for a new one. */
  stored: AgentWorkspaceDraft | null;
}

export type AgentForm = ReturnType<typeof createAgentForm>;

const NOTHING_AVAILABLE: AvailablePlaces = { machines: [], projects: [] };

/**
 * The model of an agent's form. At first, the form is for a new agent. `showStored` makes it edit a stored
 * agent.
 */
export function createAgentForm(rules: FormRules) {
  const beginning = newAgentValues(NOTHING_AVAILABLE, rules);
  const store = createStore<AgentFormState>()(() => ({
    values: beginning,
    unedited: beginning,
    available: NOTHING_AVAILABLE,
    stored: null,
  }));
  const { getState, setState } = store;
  let isInWorkDir = false;

  /**
   * Fills in what can be chosen automatically. `workDir` is the text that the directory's field shows at the
   * moment.
   */
  function complete(
    values: AgentFormValues,
    available: AvailablePlaces,
    { workDir } = values,
  ): AgentFormValues {
    const completed = withAutomaticChoices(values, available, rules);
    // While the field has the focus, an empty directory stays empty. Otherwise a suggested path would appear
    // in the field, and the person would type behind the path.
    return isInWorkDir && !workDir.trim() ? { ...completed, workDir } : completed;
  }

  return {
    ...readable(store),

    setAvailable(available: AvailablePlaces): void {
      const { stored, values, unedited, available: before } = getState();
      if (stored) {
        setState({ available });
        return;
      }
      // Right after the app has started, machines, projects and sessions arrive one after the other. Until
      // all of them have arrived, the starting values are chosen anew each time.
      const { machineId, runtimeAdapter } = unedited;
      const isSettled = machineId && runtimeAdapter && before.projects[0]?.agentType;
      const proposed = isSettled ? unedited : newAgentValues(available, rules);
      setState({
        available,
        values: complete(withEdits(proposed, { values, unedited }), available, values),
        unedited: withAutomaticChoices(proposed, available, rules),
      });
    },

    choose(choice: FormChoice): void {
      const { values, available, stored } = getState();
      const chosen = applyChoice(values, choice, available, rules);
      setState({ values: stored ? chosen : complete(chosen, available) });
    },

    /** Call this when the field of the directory gets the focus. */
    enterWorkDir(): void {
      isInWorkDir = true;
    },

    /** Call this when the field loses the focus. An empty directory is then filled in again. */
    leaveWorkDir(): void {
      isInWorkDir = false;
      const { values, available, stored } = getState();
      if (!stored) setState({ values: complete(values, available) });
    },

    /**
     * Shows a newer version of the stored agent. The person's edits stay, except those in `saved`, which
     * the service has just accepted.
     */
    showStored(agent: AgentWorkspaceDraft, saved?: AgentWorkspaceDraft): void {
      const { stored, values, unedited, available } = getState();
      const newer = storedAgentValues(agent, available, rules);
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
