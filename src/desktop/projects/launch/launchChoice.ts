import { createStore } from 'zustand/vanilla';
import { buildProjectKey } from '@/model/project/projectGroups';
import { endAll } from '@/model/screen/whenever';
import { machineById, useMachinesStore } from '@/model/stores/machinesStore';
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
  /** Why nothing was started, as the key of a text. */
  error: LaunchFailure | null;
}

/**
 * The choice of agent and model for a new session in one project. Only the person's own choices are
 * remembered. `isCurrent`: the dialog still belongs to the account that is signed in.
 */
export function createDesktopLaunchChoice(context: ProjectLaunchContext, isCurrent: () => boolean) {
  const { machineId, workDir } = context;
  const findMachine = () => machineById(machineId);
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
  /** If the machine does not offer this choice for a moment, it is selected again as soon as it is back. */
  let wanted: Choice = getState();
  let hasChosen = false;

  /** Called when the machine's record has changed. Selects only what the machine offers. */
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

  /** Right after a start, the dialog can open before the service has sent the project's defaults. */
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

    /** Follows the machine and the project's defaults, until the returned function is called. */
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
      // A single model is selected automatically, which is no choice of the person.
      hasChosen ||= models.length > 1;
      choose({ selectedAgent, selectedModel });
    },
  };
}
