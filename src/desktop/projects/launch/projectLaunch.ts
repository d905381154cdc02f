import { createStore } from 'zustand/vanilla';
import { createDesktopLaunchSubmission } from '@/desktop/bridge/launchSubmission';
import { isViewOnly } from '@/desktop/projects/machineReadiness';
import { resolveInitialLaunchAgent } from '@/machines/resolveInitialLaunchAgent';
import { filterAvailableAgentTypes } from '@/model/agent/agentAvailability';
import type { Machine } from '@/model/machine/machine';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { readable } from '@/model/screen/screenModel';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import { useMachinesStore } from '@/model/stores/machinesStore';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';
import { keptIfSame } from '@/model/value/keptIfSame';
import { getMachineAgentModels } from '@/projects/launch/agentModels';
import {
  getLastLaunch,
  getLastPreferredModel,
  saveLastLaunch,
} from '@/projects/launch/launchMemory';
import { buildSessionLaunchPayload } from '@/projects/launch/launchPayload';
import { selectDesktopLaunchModel } from './launchModels';

/** Why nothing was started; the screen has the words. */
export type LaunchFailure =
  | 'desktop_client_missing_body'
  | 'machine_offline_error'
  | 'machines_permission_body'
  | 'error_unknown';

export interface ProjectLaunchState {
  /** The agents that the machine offers, without the service's own. */
  agentList: readonly string[];
  selectedAgent: string;
  /** Null: the default model. */
  selectedModel: string | null;
  launching: boolean;
  refreshingTools: boolean;
  error: LaunchFailure | null;
}

export interface ProjectLaunchPorts {
  /** The dialog still belongs to whoever is signed in. */
  isCurrent(): boolean;
  isAccountReady(): boolean;
  isClientMissing(): boolean;
  createSession(payload: SessionLaunchPayload): Promise<Session>;
  refreshAgents(): Promise<RelayResponseFrame>;
  onLaunched(session: Session): void;
}

const getDesktopLaunchAgents = (machine?: Pick<Machine, 'agentList'>): string[] =>
  filterAvailableAgentTypes(machine?.agentList ?? []).filter((type) => type !== 'pi');

export const isMachineReachable = (machine?: Machine): machine is Machine =>
  !!machine?.online && !machine.remoteAccessDisabledAt;

/** The choice of agent and model for a new conversation in one project, and its start. */
export function createProjectLaunch(context: ProjectLaunchContext, ports: ProjectLaunchPorts) {
  const { machineId, workDir } = context;
  const findMachine = () => useMachinesStore.getState().machines.find(({ id }) => id === machineId);
  const modelsOf = (agentType: string) => getMachineAgentModels(findMachine(), agentType);
  const chooseModel = (agentType: string, explicit?: string | null) =>
    selectDesktopLaunchModel(
      modelsOf(agentType),
      explicit,
      getLastPreferredModel(machineId, agentType),
    );

  const store = createStore<ProjectLaunchState>(() => {
    const agentList = getDesktopLaunchAgents(findMachine());
    const selectedAgent = resolveInitialLaunchAgent({
      agentList,
      initialAgentType: context.preferredAgentType,
      lastAgentType: getLastLaunch(machineId)?.agentType,
    });
    return {
      agentList,
      selectedAgent,
      selectedModel: chooseModel(selectedAgent, context.preferredModelId),
      launching: false,
      refreshingTools: false,
      error: null,
    };
  });
  const { getState, setState } = store;
  /** Not offered for a moment, it is selected again as soon as it is back. */
  let wanted: Pick<ProjectLaunchState, 'selectedAgent' | 'selectedModel'> = getState();
  const submission = createDesktopLaunchSubmission<SessionLaunchPayload, Session>({
    isCurrent: () => isShown && ports.isCurrent(),
    create: ports.createSession,
    onCommitted(session, payload) {
      remember(payload.agentType, payload.modelId ?? null);
      ports.onLaunched(session);
    },
  });
  let isShown = false;
  let unsubscribe: (() => void) | undefined;

  const isCurrent = () => isShown && ports.isCurrent();
  const isIdle = () => isCurrent() && !getState().launching && !getState().refreshingTools;
  const remember = (agentType: string, modelId: string | null) =>
    saveLastLaunch(machineId, { agentType, workDir, modelId, sessionMode: 'standard' });

  /** The machine has told of itself anew: only what it offers is selected. */
  function follow(): void {
    setState((state) => {
      const agentList = keptIfSame(state.agentList, getDesktopLaunchAgents(findMachine()));
      const { selectedAgent, selectedModel } = wanted;
      const [first] = agentList;
      if (first && !agentList.includes(selectedAgent)) {
        const model = chooseModel(first, context.preferredModelId);
        return { agentList, selectedAgent: first, selectedModel: model };
      }
      const isOffered = modelsOf(selectedAgent).some(({ id }) => id === selectedModel);
      return { agentList, selectedAgent, selectedModel: isOffered ? selectedModel : null };
    });
  }

  /** What speaks against a launch at this moment, whatever the screen has shown. */
  function refusal(): LaunchFailure | null {
    const machine = findMachine();
    if (ports.isClientMissing()) return 'desktop_client_missing_body';
    if (!ports.isAccountReady() || !isMachineReachable(machine)) return 'machine_offline_error';
    if (isViewOnly(machine)) return 'machines_permission_body';
    const isOffered = getDesktopLaunchAgents(machine).includes(getState().selectedAgent);
    return isOffered ? null : 'machine_offline_error';
  }

  return {
    ...readable(store),

    start(): void {
      isShown = true;
      unsubscribe = useMachinesStore.subscribe(follow);
      follow();
    },
    stop(): void {
      isShown = false;
      unsubscribe?.();
    },

    selectAgent(agentType: string): void {
      if (!isCurrent() || getState().launching || !getState().agentList.includes(agentType)) return;
      const selectedModel = chooseModel(agentType);
      wanted = { selectedAgent: agentType, selectedModel };
      setState(wanted);
      remember(agentType, selectedModel);
    },

    selectModel(selectedModel: string | null): void {
      const { selectedAgent, launching } = getState();
      const isOffered =
        selectedModel === null || modelsOf(selectedAgent).some(({ id }) => id === selectedModel);
      if (!isCurrent() || launching || !isOffered) return;
      wanted = { selectedAgent, selectedModel };
      setState(wanted);
      remember(selectedAgent, selectedModel);
    },

    /** What the machine finds comes with its record, as any other change of it. */
    async refreshTools(): Promise<void> {
      if (!isIdle() || !isMachineReachable(findMachine())) return;
      setState({ refreshingTools: true, error: null });
      const isDone = await ports.refreshAgents().then(
        ({ ok }) => ok,
        () => false,
      );
      if (isCurrent()) setState({ refreshingTools: false, error: isDone ? null : 'error_unknown' });
    },

    async launch(): Promise<void> {
      if (!isIdle()) return;
      const error = refusal();
      setState({ error });
      if (error) return;
      setState({ launching: true });
      try {
        const { selectedAgent: agentType, selectedModel: modelId } = getState();
        await submission.submit(
          buildSessionLaunchPayload({
            ...{ machineId, agentType, workDir, modelId },
            sessionMode: 'standard',
          }),
        );
      } catch {
        setState({ error: 'error_unknown' });
      } finally {
        setState({ launching: false });
      }
    },
  };
}
