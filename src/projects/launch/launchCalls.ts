import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { projectAccountClient } from '@/sync/account/clients/projectAccountClient';
import { refreshMachineAgents } from '@/sync/account/refreshMachineAgents';
import type { LaunchPanelCalls } from './launchPanel';
import type { LaunchSteps } from './machineLaunch';

const accountId = () => useAuthStore.getState().user?.id;

/** On the phone, a launch creates a draft session, which the service doesn't know yet. */
export const draftSteps: Pick<LaunchSteps, 'createSession' | 'keepSession'> = {
  createSession: machineAccountClient.createSession,

  async keepSession(session) {
    const requireOwner = () => {
      if (accountId() !== session.userId) throw new Error('Account changed');
    };
    requireOwner();
    await accountRuntime.persistSession(session);
    requireOwner();
    useSessionsStore.getState().upsertSession(session);
  },
};

export const launchPanelCalls: LaunchPanelCalls = {
  accountId,
  createProject: machineAccountClient.createProject,
  updateDefaults: projectAccountClient.updateDefaults,
  persistProject: accountRuntime.persistProject,
  refreshAgents: refreshMachineAgents,
};
