import { createStore } from 'zustand/vanilla';
import { buildProjectKey } from '@/model/project/projectGroups';
import { endAll } from '@/model/screen/whenever';
import { heldMachine, useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';
import { keptIfSame } from '@/model/value/keptIfSame';
import { findModel, getMachineAgentModels } from '@/projects/launch/agentModels';
import { getLastPreferredModel, saveLastLaunch } from '@/projects/launch/launchMemory';
import {
  getDesktopLaunchAgents,
  selectDesktopLaunchModel,
  startingAgent,
} from '@/projects/launch/launchRules';
import type { LaunchFailure } from './launchObstacle';

interface Choice {
  selectedAgent: string;
  /** Null: the default model. */
  selectedModel: string | null;
}

export interface ProjectLaunchState extends Choice {
  /** The agents that the machine offers, without the service's own. */
  agentList: readonly string[];
  launching: boolean;
  refreshingTools: boolean;
  /** Why nothing was started; the screen has the words. */
  error: LaunchFailure | null;
}

/**
 * The choice of agent and model for a new conversation in one project. Only what the person chooses is
 * remembered. `isCurrent` tells whether the dialog still belongs to whoever is signed in.
 */
export function createDesktopLaunchChoice(context: ProjectLaunchContext, isCurrent: () => boolean) {
  const { machineId, workDir } = context;
  const findMachine = () => heldMachine(machineId);
  const modelsOf = (agentType: string) => getMachineAgentModels(findMachine(), agentType);

  const withAgent = (selectedAgent: string, explicitModel?: string | null): Choice => ({
    selectedAgent,
    selectedModel: selectDesktopLaunchModel(
      modelsOf(selectedAgent),
      explicitModel,
      getLastPreferredModel(machineId, selectedAgent),
    ),
  });

  let { preferredAgentType, preferredModelId } = context;
  const firstChoice = (agentList: readonly string[]) =>
    withAgent(startingAgent(machineId, agentList, preferredAgentType), preferredModelId);

  const store = createStore<ProjectLaunchState>(() => {
    const agentList = getDesktopLaunchAgents(findMachine());
    return {
      ...firstChoice(agentList),
      agentList,
      launching: false,
      refreshingTools: false,
      error: null,
    };
  });
  const { getState, setState } = store;
  /** Not offered for a moment, it is selected again as soon as it is back. */
  let wanted: Choice = getState();
  let hasChosen = false;

  /** The machine has told of itself anew: only what it offers is selected. */
  function followMachine(): void {
    const agentList = keptIfSame(getState().agentList, getDesktopLaunchAgents(findMachine()));
    const { selectedAgent, selectedModel } = wanted;
    const [first] = agentList;
    if (first && !agentList.includes(selectedAgent)) {
      setState({ agentList, ...withAgent(first, preferredModelId) });
    } else {
      const isOffered = !!findModel(modelsOf(selectedAgent), selectedModel);
      setState({ agentList, selectedAgent, selectedModel: isOffered ? selectedModel : null });
    }
  }

  /** Defaults are not stored: right after a start, the dialog opens before the service has told them. */
  function followDefaults(): void {
    const key = buildProjectKey(machineId, workDir);
    const { projects } = useProjectsStore.getState();
    const project = projects.find((held) => buildProjectKey(held.machineId, held.workDir) === key);
    if (!project?.defaultAgentType || hasChosen || getState().launching) return;
    const { defaultAgentType, defaultModelId = null } = project;
    if (preferredAgentType === defaultAgentType && preferredModelId === defaultModelId) return;
    preferredAgentType = defaultAgentType;
    preferredModelId = defaultModelId;
    wanted = firstChoice(getState().agentList);
    setState(wanted);
  }

  const remember = (agentType: string, modelId: string | null) =>
    saveLastLaunch(machineId, { agentType, workDir, modelId, sessionMode: 'standard' });

  function choose(choice: Choice): void {
    wanted = choice;
    setState(choice);
    remember(choice.selectedAgent, choice.selectedModel);
  }

  return {
    store,
    findMachine,
    remember,

    /** Gives the end of following. */
    follow(): () => void {
      followMachine();
      followDefaults();
      return endAll(
        useMachinesStore.subscribe(followMachine),
        useProjectsStore.subscribe(followDefaults),
      );
    },

    selectAgent(agentType: string): void {
      const { launching, agentList } = getState();
      if (!isCurrent() || launching || !agentList.includes(agentType)) return;
      hasChosen = true;
      choose(withAgent(agentType));
    },

    selectModel(selectedModel: string | null): void {
      const { selectedAgent, launching } = getState();
      const models = modelsOf(selectedAgent);
      const isOffered = selectedModel === null || !!findModel(models, selectedModel);
      if (!isCurrent() || launching || !isOffered) return;
      // An only model is chosen without the person.
      hasChosen ||= models.length > 1;
      choose({ selectedAgent, selectedModel });
    },
  };
}
