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
import {
  type AgentFormValues,
  agentWorkspaceDraftSignature,
  draftOfValues,
  isDraftComplete,
} from './agentDraft';
import { applyChoice, type FormChoice, withAutomaticChoices } from './formChoices';
import { type FormSurroundings, machineOf } from './formSurroundings';
import { startingValues } from './startingValues';

export interface AgentFormState {
  values: AgentFormValues;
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

const signatureOf = (values: AgentFormValues) =>
  agentWorkspaceDraftSignature(draftOfValues(values));

export const chosenRuntimeInfo = ({ values, around }: AgentFormState) =>
  getMachineAgentInfo(machineOf(around, values.machineId), values.runtimeAdapter ?? '');

export const hasUnsavedChanges = (form: AgentFormState, saved: Agent): boolean =>
  form.isTouched && signatureOf(form.values) !== signatureOf(saved);

/** The fields of a new agent, until it is told to `follow` a stored one. */
export function createAgentForm(questions: FormQuestions) {
  const store = createStore<AgentFormState>()(() => ({
    values: startingValues(null, []),
    around: { machines: [], projects: [] },
    initial: null,
    isTouched: false,
  }));
  const { getState, setState } = store;
  /** Of the values while they hold no edit. */
  let unedited = '';

  function change(next: Partial<AgentFormState>): void {
    const state = { ...getState(), ...next };
    const { values, around, initial } = state;
    setState({ ...state, values: initial ? values : withAutomaticChoices(values, around) });
  }

  return {
    ...readable(store),

    surround(around: FormSurroundings): void {
      const { initial, isTouched, around: before } = getState();
      // Right after the app's start, projects and then their sessions are still coming in.
      const awaitsPreset = !initial && !isTouched && !before.projects[0]?.agentType;
      change({ around, ...(awaitsPreset && { values: startingValues(null, around.projects) }) });
    },

    choose(choice: FormChoice): void {
      const { values, around } = getState();
      change({ values: applyChoice(values, choice, around), isTouched: true });
    },

    /** Takes the values of a newer record, unless that would lose an edit which is not `saved`. */
    follow(agent: Agent, saved?: AgentWorkspaceDraft): void {
      const { initial, values: held, around } = getState();
      if (saved) unedited = signatureOf(saved);
      if (initial && signatureOf(held) !== unedited) return;
      const values = startingValues(agent, around.projects);
      unedited = signatureOf(values);
      change({ values, initial: agent, isTouched: false });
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
