import { expect, test } from 'vitest';
import type { Machine } from '@/model/machine/machine';
import { groupSessionsIntoProjects, type ProjectGroup } from '@/model/project/projectGroups';
import { startWorld } from '@/sync/testing/startWorld';
import type { Fault } from '../../../local-service/faults';
import { HOME } from '../../../local-service/server';
import { createLaunchPanel, initialLaunchChoice, isProjectDefault } from './launchPanel';
import { createMachineLaunch } from './machineLaunch';

const { machineId } = HOME;
/** A project that the service has no record of. */
const unrecorded = { id: '', machineId, workDir: '/code/app' };

async function openPanel() {
  const world = await startWorld();
  const { phone, control } = world;
  await phone.signIn();
  await phone.idle();
  control.clearRequests();
  const { app } = phone;
  const machine = () => app.useMachinesStore.getState().machines[0] as Machine;
  const projects = () => groupSessionsIntoProjects([], app.useProjectsStore.getState().projects);
  const launchIn = (project?: ProjectGroup) =>
    createMachineLaunch(
      {
        machine: machine(),
        includeModelSelection: true,
        ...(project && initialLaunchChoice(project)),
      },
      {
        createSession: app.machineAccountClient.createSession,
        keepSession: app.accountRuntime.persistSession,
        openSession() {},
      },
    );
  const launch = launchIn();
  const account = { id: 'me' };
  const panel = createLaunchPanel(launch, {
    accountId: () => account.id,
    createProject: app.machineAccountClient.createProject,
    updateDefaults: app.projectAccountClient.updateDefaults,
    persistProject: app.accountRuntime.persistProject,
    refreshAgents: app.refreshMachineAgents,
  });
  return { ...world, machine, projects, launchIn, launch, panel, account };
}

test('saving defaults first creates the project’s record; the next launch starts with these defaults', async () => {
  const { phone, control, launch, launchIn, panel, projects } = await openPanel();
  launch.handleAgentSelect('claude');
  launch.handleModelSelect('large');
  await Promise.all([panel.saveDefaults(unrecorded), panel.saveDefaults(unrecorded)]);
  const id = projects()[0]?.id;
  expect(control.requests('*/projects*').map(({ name }) => name)).toEqual([
    'POST /projects',
    `PATCH /projects/${id}/defaults`,
  ]);

  const { accountRuntime, machineAccountClient } = phone.app;
  await accountRuntime.persistProject(await machineAccountClient.createProject(machineId, '/b'));
  launch.handleModelSelect('small');
  launch.handleAgentSelect('codex');
  const project = projects().find((group) => group.id === id) as ProjectGroup;
  expect(isProjectDefault(project, launch.getState())).toBe(false);
  const next = launchIn(project).getState();
  expect(next).toMatchObject({ selectedAgent: 'claude', selectedModel: 'large' });
  expect(isProjectDefault(project, next)).toBe(true);

  const modelIn = (change: Partial<ProjectGroup>) =>
    launchIn({ ...project, ...change }).getState().selectedModel;
  // "Agent default model" is a choice. The latest session's missing model is none.
  expect(modelIn({ defaultModelId: null })).toBe('default');
  expect(modelIn({ defaultAgentType: null, latestAgentType: 'claude' })).toBe('small');
});

test('no project changes when defaults are refused, or when the account changes before the answer', async () => {
  const { control, launch, panel, projects, account } = await openPanel();
  control.next('PATCH /projects/*', { type: 'refuse', status: 500, error: 'Not now' });
  await panel.saveDefaults(unrecorded);
  expect(launch.getState().error).toBe('Not now');

  const saving = panel.saveDefaults(unrecorded);
  account.id = 'somebody else';
  await saving;
  expect(launch.getState().error).toBe('');
  expect(panel.getState()).toMatchObject({ saving: false });
  expect(projects()).toEqual([]);
});

test('detected agents are stored, and an older list that arrives later does not replace them', async () => {
  const { phone, control, panel, machine } = await openPanel();
  const answerList = phone.hold('answer', 'GET /machines');
  const reload = phone.app.reloadMachines();
  await phone.idle();
  control.installAgents(machineId, [{ type: 'cursor' }]);
  await Promise.all([panel.refreshAgents('failed'), panel.refreshAgents('failed')]);
  expect(control.requests('agents.refresh')).toHaveLength(1);
  answerList();
  await reload;
  await phone.idle();
  expect(machine().agentList).toEqual(['cursor']);
  expect(await phone.app.db.getMachines()).toMatchObject([{ agentList: ['cursor'] }]);
  expect(await phone.app.reloadMachines()).toMatchObject([{ agentList: ['cursor'] }]);
});

test.each<[Fault, string]>([
  [{ type: 'refuse', error: 'Still busy' }, 'Still busy'],
  [{ type: 'refuse', error: '' }, 'failed'],
  [{ type: 'alter', answer: { agentList: [], agents: null } }, 'failed'],
])('a detection that ends in %j keeps the agents and says "%s"', async (fault, error) => {
  const { control, launch, panel, machine } = await openPanel();
  const before = machine();
  control.next('agents.refresh', fault);
  await panel.refreshAgents('failed');
  expect(launch.getState().error).toBe(error);
  expect(machine()).toBe(before);
});
