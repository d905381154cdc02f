import { describeFailure } from '@/i18n/describeFailure';
import { i18n } from '@/i18n/setup';
import { isViewOnly } from '@/machines/presence/machineOwnership';
import { readable } from '@/model/screen/screenModel';
import type { Session } from '@/model/session/session';
import type { SessionLaunchPayload } from '@/model/session/sessionLaunch';
import {
  createLaunchChoice,
  type MachineLaunchOptions,
  type MachineLaunchState,
} from './launchChoice';
import { buildSessionLaunchPayload } from './launchPayload';

export interface LaunchSteps {
  createSession(payload: SessionLaunchPayload): Promise<Session>;
  /** Stores the session and shows it in the lists. */
  keepSession(session: Session): Promise<void>;
  openSession(session: Session): void;
  onLaunchError?(error: string): void;
}

export type MachineLaunch = ReturnType<typeof createMachineLaunch>;

export function createMachineLaunch(options: MachineLaunchOptions, steps: LaunchSteps) {
  const { store, remember, ...choice } = createLaunchChoice(options);
  /** A closing sheet still reacts to presses. They must not create a second session. */
  let hasLaunched = false;

  async function launch(chosen: MachineLaunchState): Promise<void> {
    const { machine, selectedAgent: agentType, selectedModel: modelId, sessionMode } = chosen;
    // The service would create the session, but the machine would refuse each of its messages.
    if (isViewOnly(machine)) throw new Error('permission_denied');
    const workDir = chosen.workDir.trim();
    const created = await steps.createSession(
      buildSessionLaunchPayload({
        machineId: machine.id,
        agentType,
        workDir,
        sessionMode,
        modelId,
      }),
    );
    const session = created.machineName?.trim()
      ? created
      : { ...created, machineName: machine.name };
    remember(chosen, {
      workDir,
      modelId,
      sessionMode,
      managerDefaultWorkerAgentType: null,
      managerDefaultWorkerModelId: null,
    });
    await steps.keepSession(session);
    steps.openSession(session);
  }

  return {
    ...readable(store),
    ...choice,

    start(): void {
      hasLaunched = false;
      choice.start();
    },

    setError: (error: string) => store.setState({ error }),

    async handleLaunch(): Promise<void> {
      const chosen = store.getState();
      if (chosen.launching || hasLaunched || !chosen.workDir.trim()) return;
      store.setState({ launching: true, error: '' });
      try {
        await launch(chosen);
        hasLaunched = true;
      } catch (failure) {
        const error = describeFailure(failure, i18n.t('error_unknown'));
        store.setState({ error });
        steps.onLaunchError?.(error);
      } finally {
        store.setState({ launching: false });
      }
    },
  };
}
