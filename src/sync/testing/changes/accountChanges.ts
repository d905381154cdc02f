import type { ServiceChange } from '@/service/http/serviceChanges';
import type { ChangeScenes } from '@/sync/testing/changeScene';
import { HOME } from '../../../../local-service/server';

/** Sign-in, profile, projects, sessions, named agents and schedules. */
export const ACCOUNT_CHANGES = {
  'POST /projects': ({ phone, control }) => ({
    press: () => phone.app.projectAccountClient.createProject(HOME.machineId, '/new'),
    timesMade: () =>
      control.projects(HOME.userId).filter(({ workDir }) => workDir === '/new').length,
  }),
} satisfies Partial<ChangeScenes<ServiceChange>>;
