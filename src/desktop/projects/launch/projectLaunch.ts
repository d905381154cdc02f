import { createDesktopLaunchSubmission } from '@/desktop/bridge/launchSubmission';
import { describeFailure } from '@/i18n/describeFailure';
import { i18n } from '@/i18n/setup';
import { isMachineReachable } from '@/machines/presence/isMachineReachable';
import { whileDetectingAgents } from '@/model/machine/agentDetections';
import { payloadOf } from '@/model/machine/machineAnswer';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { readable } from '@/model/screen/screenModel';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';
import { buildSessionLaunchPayload } from '@/projects/launch/launchPayload';
import { createDesktopLaunchChoice } from './launchChoice';
import { launchRefusal } from './launchObstacle';

interface ProjectLaunchPorts {
  /** Whether the account that opened the dialog is still signed in. */
  isCurrent(): boolean;
  isAccountReady(): boolean;
  isClientMissing(): boolean;
  createSession(payload: SessionLaunchPayload): Promise<Session>;
  refreshAgents(): Promise<RelayResponseFrame>;
  onLaunched(session: Session): void;
}

const describe = (error: unknown) => describeFailure(error, i18n.t('error_unknown'));

/** Starts a session in one project, with the chosen agent and model. */
export function createProjectLaunch(context: ProjectLaunchContext, ports: ProjectLaunchPorts) {
  let stopChoice: (() => void) | undefined;
  const isCurrent = () => !!stopChoice && ports.isCurrent();
  const choice = createDesktopLaunchChoice(context, isCurrent);
  const { getState, setState } = choice.store;
  const isIdle = () => isCurrent() && !getState().launching && !getState().refreshingTools;

  const submission = createDesktopLaunchSubmission<SessionLaunchPayload, Session>({
    isCurrent,
    create: ports.createSession,
    onCommitted(session, payload) {
      choice.remember(payload.agentType, payload.modelId);
      ports.onLaunched(session);
    },
  });

  return {
    ...readable(choice.store),
    selectAgent: choice.selectAgent,
    selectModel: choice.selectModel,

    start(): void {
      stopChoice = choice.start();
    },
    stop(): void {
      stopChoice?.();
      stopChoice = undefined;
    },

    /** Makes the machine look for its agents. The result arrives as a change of the machine's record. */
    async refreshTools(): Promise<void> {
      if (!isIdle() || !isMachineReachable(choice.findMachine())) return;
      setState({ refreshingTools: true, error: '' });
      const error = await whileDetectingAgents(
        context.machineId,
        ports.refreshAgents().then(payloadOf),
      ).then(() => '', describe);
      if (isCurrent()) setState({ refreshingTools: false, error });
    },

    async launch(): Promise<void> {
      if (!isIdle()) return;
      const { selectedAgent: agentType, selectedModel: modelId } = getState();
      // Checked again here, because the machine may have changed since the screen was drawn.
      const refusal = launchRefusal({
        machine: choice.findMachine(),
        agentType,
        isClientMissing: ports.isClientMissing(),
        isAccountReady: ports.isAccountReady(),
      });
      setState({ error: refusal ? i18n.t(refusal) : '' });
      if (refusal) return;
      setState({ launching: true });
      try {
        const { machineId, workDir } = context;
        await submission.submit(
          buildSessionLaunchPayload({
            machineId,
            agentType,
            workDir,
            modelId,
            sessionMode: 'standard',
          }),
        );
      } catch (error) {
        setState({ error: describe(error) });
      } finally {
        setState({ launching: false });
      }
    },
  };
}
