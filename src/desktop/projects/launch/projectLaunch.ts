import { createStore } from 'zustand/vanilla';
import { createDesktopLaunchSubmission } from '@/desktop/bridge/launchSubmission';
import type { Machine } from '@/model/machine/machine';
import { buildProjectKey } from '@/model/project/projectGroups';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';
import { keptIfSame } from '@/model/value/keptIfSame';
import { findModel, getMachineAgentModels } from '@/projects/launch/agentModels';
import { getLastPreferredModel, saveLastLaunch } from '@/projects/launch/launchMemory';
import { buildSessionLaunchPayload } from '@/projects/launch/launchPayload';
import {
  getDesktopLaunchAgents,
  selectDesktopLaunchModel,
  startingAgent,
} from '@/projects/launch/launchRules';
import { isMachineReachable, type LaunchSituation, launchRefusal } from './launchObstacle';

interface Choice {
  selectedAgent: string;
  /** Null: the default model. */
  selectedModel: string | null;
}

interface ProjectLaunchState extends Choice {
  /** The agents that the machine offers, without the service's own. */
  agentList: readonly string[];
  launching: boolean;
  refreshingTools: boolean;
  /** Why nothing was started; the screen has the words. */
  error: ReturnType<typeof launchRefusal> | 'error_unknown';
}

interface ProjectLaunchPorts {
  /** The dialog still belongs to whoever is signed in. */
  isCurrent(): boolean;
  isAccountReady(): boolean;
  isClientMissing(): boolean;
  createSession(payload: SessionLaunchPayload): Promise<Session>;
  refreshAgents(): Promise<RelayResponseFrame>;
  onLaunched(session: Session): void;
}

type Preference = Pick<ProjectLaunchContext, 'preferredAgentType' | 'preferredModelId'>;

/** What a machine offers at the moment, and the choice that fits it. */
function createLaunchOffer(machineId: string) {
  const machine = (): Machine | undefined =>
    useMachinesStore.getState().machines.find(({ id }) => id === machineId);
  const modelsOf = (agentType: string) => getMachineAgentModels(machine(), agentType);

  const withAgent = (selectedAgent: string, explicitModel?: string | null): Choice => ({
    selectedAgent,
    selectedModel: selectDesktopLaunchModel(
      modelsOf(selectedAgent),
      explicitModel,
      getLastPreferredModel(machineId, selectedAgent),
    ),
  });

  return {
    machine,
    modelsOf,
    withAgent,
    agentList: () => getDesktopLaunchAgents(machine()),

    firstChoice: (agentList: readonly string[], preference: Preference): Choice =>
      withAgent(
        startingAgent(machineId, agentList, preference.preferredAgentType),
        preference.preferredModelId,
      ),

    /** What is left of a choice while the machine lists less than that. */
    fitted(wanted: Choice, agentList: readonly string[], preference: Preference): Choice {
      const { selectedAgent, selectedModel } = wanted;
      const [first] = agentList;
      if (first && !agentList.includes(selectedAgent)) {
        return withAgent(first, preference.preferredModelId);
      }
      const isListed = !!findModel(modelsOf(selectedAgent), selectedModel);
      return { selectedAgent, selectedModel: isListed ? selectedModel : null };
    },
  };
}

/** The choice of agent and model for a new conversation in one project, and its start. */
export function createProjectLaunch(context: ProjectLaunchContext, ports: ProjectLaunchPorts) {
  const { machineId, workDir } = context;
  const offer = createLaunchOffer(machineId);
  const store = createStore<ProjectLaunchState>(() => {
    const agentList = offer.agentList();
    return {
      ...offer.firstChoice(agentList, context),
      agentList,
      launching: false,
      refreshingTools: false,
      error: null,
    };
  });
  const { getState, setState } = store;
  /** Not offered for a moment, it is selected again as soon as it is back. */
  let wanted: Choice = getState();
  let preference: Preference = context;
  let hasChosen = false;
  let isShown = false;
  let stopFollowing: (() => void) | undefined;

  const isCurrent = () => isShown && ports.isCurrent();
  const isIdle = () => isCurrent() && !getState().launching && !getState().refreshingTools;
  const remember = (agentType: string, modelId: string | null) =>
    saveLastLaunch(machineId, { agentType, workDir, modelId, sessionMode: 'standard' });

  const submission = createDesktopLaunchSubmission<SessionLaunchPayload, Session>({
    isCurrent,
    create: ports.createSession,
    onCommitted(session, payload) {
      remember(payload.agentType, payload.modelId ?? null);
      ports.onLaunched(session);
    },
  });

  function follow(): void {
    const agentList = keptIfSame(getState().agentList, offer.agentList());
    setState({ agentList, ...offer.fitted(wanted, agentList, preference) });
  }

  /** Defaults are not stored: right after a start, the dialog opens before the service has told them. */
  function followDefaults(): void {
    const key = buildProjectKey(machineId, workDir);
    const project = useProjectsStore
      .getState()
      .projects.find((held) => buildProjectKey(held.machineId, held.workDir) === key);
    if (!project?.defaultAgentType || hasChosen || getState().launching) return;
    const { defaultAgentType: preferredAgentType, defaultModelId: preferredModelId = null } =
      project;
    const isKnown =
      preference.preferredAgentType === preferredAgentType &&
      preference.preferredModelId === preferredModelId;
    if (isKnown) return;
    preference = { preferredAgentType, preferredModelId };
    wanted = offer.firstChoice(getState().agentList, preference);
    setState(wanted);
  }

  function choose(choice: Choice): void {
    wanted = choice;
    setState(choice);
    remember(choice.selectedAgent, choice.selectedModel);
  }

  /** At this moment, whatever the screen has shown. */
  const situation = (): LaunchSituation => ({
    machine: offer.machine(),
    agentType: getState().selectedAgent,
    isClientMissing: ports.isClientMissing(),
    isAccountReady: ports.isAccountReady(),
  });

  return {
    ...readable(store),

    start(): void {
      isShown = true;
      stopFollowing = endAll(
        useMachinesStore.subscribe(follow),
        useProjectsStore.subscribe(followDefaults),
      );
      follow();
      followDefaults();
    },
    stop(): void {
      isShown = false;
      stopFollowing?.();
    },

    selectAgent(agentType: string): void {
      const { launching, agentList } = getState();
      if (!isCurrent() || launching || !agentList.includes(agentType)) return;
      hasChosen = true;
      choose(offer.withAgent(agentType));
    },

    selectModel(selectedModel: string | null): void {
      const { selectedAgent, launching } = getState();
      const models = offer.modelsOf(selectedAgent);
      const isOffered = selectedModel === null || !!findModel(models, selectedModel);
      if (!isCurrent() || launching || !isOffered) return;
      // An only model is chosen without the person.
      hasChosen ||= models.length > 1;
      choose({ selectedAgent, selectedModel });
    },

    /** What the machine finds comes with its record, as any other change of it. */
    async refreshTools(): Promise<void> {
      if (!isIdle() || !isMachineReachable(offer.machine())) return;
      setState({ refreshingTools: true, error: null });
      const isDone = await ports.refreshAgents().then(
        ({ ok }) => ok,
        () => false,
      );
      if (isCurrent()) setState({ refreshingTools: false, error: isDone ? null : 'error_unknown' });
    },

    async launch(): Promise<void> {
      if (!isIdle()) return;
      const error = launchRefusal(situation());
      setState({ error });
      if (error) return;
      setState({ launching: true });
      try {
        const { selectedAgent: agentType, selectedModel: modelId } = getState();
        const choice = { machineId, agentType, workDir, modelId, sessionMode: 'standard' } as const;
        await submission.submit(buildSessionLaunchPayload(choice));
      } catch {
        setState({ error: 'error_unknown' });
      } finally {
        setState({ launching: false });
      }
    },
  };
}
