import { join } from 'node:path';
import type { Account } from '../state/accounts';
import type { ServiceState } from '../state/state';
import { demoExternalSessions } from './demoExternalSessions';
import { writeDemoFiles } from './demoFiles';
import { addDemoMachines } from './demoMachines';
import { addDemoRooms } from './demoRooms';
import { demoTalks } from './demoTalks';
import { addDemoWorker } from './demoWorker';
import type { Say } from './say';
import { withTimes } from './talk';

/** Adds the demo's data, such as sessions in three projects, four agents and four rooms. */
export async function addDemoData(
  state: ServiceState,
  account: Account,
  machineId: string,
  folder: string,
  withFiles: boolean,
  say: Say,
): Promise<void> {
  if (withFiles) await writeDemoFiles(folder, say);
  account.user = { ...account.user, name: say('林晓', 'Lin Xiao') };
  const userId = account.user.id;
  for (const talk of demoTalks(say).reverse()) {
    const { id, title, project, minutesAgo, agentType, extra, messages } = talk;
    const timed = withTimes(minutesAgo, messages);
    const createdAt = new Date(timed[0]?.ts ?? Date.now()).toISOString();
    state.addSession(
      {
        id,
        userId,
        machineId,
        workDir: withFiles ? project : '.',
        title,
        titleSource: 'agent_native',
        createdAt,
        ...(agentType && { agentType }),
        ...extra,
      },
      timed,
    );
  }
  // An older client would have recorded the folder "notes" with this path.
  if (withFiles) state.projects.ensure(userId, machineId, '~/notes');
  addDemoWorker(state, { userId, machineId, workDir: withFiles ? 'notes' : '.' }, say);
  addDemoRooms(
    state,
    account,
    { machineId, workDir: join(folder, withFiles ? 'atlas-web' : '.') },
    say,
  );
  state.signIns.addComputer('demo-computer');
  addDemoMachines(state);
  const { daemon } = state.machines.get(machineId);
  daemon.externalSessions.push(
    ...demoExternalSessions(join(folder, withFiles ? 'notes' : '.'), say),
  );
  const browser = { platform: 'web', deviceName: 'Browser', installationId: 'demo-browser' };
  const desktop = { platform: 'macos', deviceName: 'Mac Desktop', installationId: 'demo-desktop' };
  for (const device of [browser, desktop]) state.accounts.signIn(account.user.phone ?? '', device);
}
