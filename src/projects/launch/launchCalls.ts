import { useAuthStore } from '@/service/sign-in/authStore';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { projectAccountClient } from '@/sync/account/clients/projectAccountClient';
import { keepSession } from '@/sync/account/keepSession';
import { refreshMachineAgents } from '@/sync/account/refreshMachineAgents';
import type { LaunchPanelCalls } from './launchPanel';
import type { LaunchSteps } from './machineLaunch';

/** On the phone, a launch creates a draft session, which the service doesn't know yet. */
export const draftSteps: Pick<LaunchSteps, 'createSession' | 'keepSession'> = {
  createSession: machineAccountClient.createSession,
  keepSession,
};

export const launchPanelCalls: LaunchPanelCalls = {
  accountId: () => useAuthStore.getState().user?.id,
  createProject: machineAccountClient.createProject,
  updateDefaults: projectAccountClient.updateDefaults,
  persistProject: accountRuntime.persistProject,
  refreshAgents: refreshMachineAgents,
};
