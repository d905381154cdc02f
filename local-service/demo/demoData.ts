import { join } from 'node:path';
import type { Machine } from '@/model/machine/machine';
import type { Account } from '../state/accounts';
import type { ServiceState } from '../state/state';
import { demoExternalSessions } from './demoExternalSessions';
import { writeDemoFiles } from './demoFiles';
import { addDemoMachines } from './demoMachines';
import { addDemoRooms } from './demoRooms';
import { demoTalks } from './demoTalks';
import { addDemoWorker } from './demoWorker';
import type { Say } from './say';
import { ended } from './talk';

const EFFORTS = [
  { id: 'low', name: 'Low' },
  { id: 'medium', name: 'Medium' },
  { id: 'high', name: 'High' },
];

const PROTECTION = {
  level: 'hard',
  executableFingerprint: 'local',
  runtimeVersion: '1.0.0',
  platform: 'darwin',
};

/** More than fit side by side. */
const MANY_MODELS = ['Alder', 'Birch', 'Cedar', 'Maple'].flatMap((family) =>
  [
    ['Mini', 'Quick answers'],
    ['Base', 'For everyday work'],
    ['Max', 'For long and difficult work'],
  ].map(([size, description]) => ({
    id: `${family}-${size}`.toLowerCase(),
    name: `${family} ${size}`,
    description,
    isDefault: family === 'Alder' && size === 'Base',
  })),
);

/** What is installed on the machine of the demo account. */
export const HOME_AGENTS: Pick<Machine, 'agentList' | 'agents'> = {
  agentList: ['claude', 'codex', 'gemini', 'opencode', 'acp:scribe'],
  agents: [
    {
      type: 'claude',
      display: { name: 'Claude', version: '2.1.0' },
      authState: 'ready',
      supportsManagerMode: true,
      managedAgentProtection: PROTECTION,
      models: [
        { id: 'default', name: 'Default', isDefault: true, supportedReasoningEfforts: EFFORTS },
        { id: 'large', name: 'Large', description: 'For long and difficult work' },
        { id: 'small', name: 'Small', description: 'Quick answers' },
      ],
    },
    {
      type: 'codex',
      display: { name: 'Codex', version: '0.48.0' },
      authState: 'ready',
      managedAgentProtection: PROTECTION,
      models: [
        {
          id: 'standard',
          name: 'Standard',
          isDefault: true,
          supportedReasoningEfforts: [...EFFORTS, { id: 'xhigh', name: 'Extra high' }],
          defaultReasoningEffort: 'xhigh',
        },
      ],
    },
    { type: 'gemini', display: { name: 'Gemini', version: '0.9.1' }, authState: 'required' },
    {
      type: 'opencode',
      authState: 'ready',
      managedAgentProtection: { ...PROTECTION, level: 'partial' },
      models: MANY_MODELS,
    },
    {
      type: 'acp:scribe',
      integration: 'acp',
      display: { name: 'Scribe', version: '1.2.0' },
      authState: 'required',
      acpAuthMethods: [{ id: 'browser' }],
      acpCapabilities: {
        listSessions: true,
        loadSession: true,
        resumeSession: true,
        fileRead: true,
      },
    },
  ],
};

/** Things to look at: conversations in three projects, four agents and four rooms. */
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
    const timed = ended(minutesAgo, messages);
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
  // The same folder as "notes", as an older client would have recorded it.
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
