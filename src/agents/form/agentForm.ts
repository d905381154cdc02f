import { createStore } from 'zustand/vanilla';
import { permissionConfirmation } from '@/agents/policy/permissionConfirmation';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';
import { agentInfoSupportsExecutionMode } from '@/model/agent/agentAvailability';
import {
  type ManagedAgentExecutionMode,
  managedAgentExecutionMode,
} from '@/model/agent/permissionPolicy';
import { readable } from '@/model/screen/screenModel';
import { getMachineAgentInfo } from '@/projects/launch/agentModels';
import { type AgentFormValues, draftOfValues, isDraftComplete } from './agentDraft';
import { applyChoice, type FormChoice, withAutomaticChoices } from './formChoices';
import { type FormSurroundings, machineOf } from './formSurroundings';
import { startingValues } from './startingValues';
import { withEdits } from './unsavedChanges';

export interface AgentFormState {
  values: AgentFormValues;
  /** What the values would be if the person had done nothing. */
  unedited: AgentFormValues;
  around: FormSurroundings;
  /** The agent from which the values were taken; null for a new one. */
  initial: Agent | null;
  /** The person has done something since. */
  isTouched: boolean;
}

export interface FormQuestions {
  askConsent(): Promise<boolean>;
  /** The chosen runtime can't run in this mode. */
  tellUnsupported(mode: ManagedAgentExecutionMode): void;
}

export type AgentForm = ReturnType<typeof createAgentForm>;

export const chosenRuntimeInfo = ({ values, around }: AgentFormState) =>
  getMachineAgentInfo(machineOf(around, values.machineId), values.runtimeAdapter ?? '');

/** The fields of a new agent, until it is told to `follow` a stored one. */
export function createAgentForm(questions: FormQuestions) {
  const store = createStore<AgentFormState>()(() => ({
    values: startingValues(null, []),
    unedited: startingValues(null, []),
    around: { machines: [], projects: [] },
    initial: null,
    isTouched: false,
  }));
  const { getState, setState } = store;

  function change(next: Partial<AgentFormState>): void {
    const state = { ...getState(), ...next };
    const { values, unedited, around, initial } = state;
    if (initial) setState(state);
    else {
      setState({
        ...state,
        values: withAutomaticChoices(values, around),
        unedited: withAutomaticChoices(unedited, around),
      });
    }
  }

  return {
    ...readable(store),

    surround(around: FormSurroundings): void {
      const { initial, isTouched, around: before } = getState();
      // Right after the app's start, projects and then their sessions are still coming in.
      const awaitsPreset = !initial && !isTouched && !before.projects[0]?.agentType;
      const preset = awaitsPreset && startingValues(null, around.projects);
      change({ around, ...(preset && { values: preset, unedited: preset }) });
    },

    choose(choice: FormChoice): void {
      const { values, around } = getState();
      change({ values: applyChoice(values, choice, around), isTouched: true });
    },

    /** Takes the values of a newer record, except for edits that are not `saved`. */
    follow(agent: Agent, saved?: AgentWorkspaceDraft): void {
      const { initial, values, unedited, around } = getState();
      const newer = startingValues(agent, around.projects);
      const held = initial ? withEdits(newer, { values, unedited: saved ?? unedited }) : newer;
      change({ values: held, unedited: newer, initial: agent });
    },

    /** The draft to submit; null when something stands in the way. */
    async prepareSubmit(): Promise<AgentWorkspaceDraft | null> {
      const draft = draftOfValues(getState().values);
      if (!isDraftComplete(draft)) return null;
      const runtime = chosenRuntimeInfo(getState());
      const mode = managedAgentExecutionMode(draft.permissionPolicy);
      if (!runtime || !agentInfoSupportsExecutionMode(runtime, mode)) {
        questions.tellUnsupported(mode);
        return null;
      }
      if (!(await questions.askConsent())) return null;
      const confirmation = permissionConfirmation(draft.permissionPolicy, runtime);
      return confirmation ? { ...draft, permissionConfirmation: confirmation } : draft;
    },
  };
}
