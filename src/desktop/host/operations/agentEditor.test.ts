import { expect, test } from 'vitest';
import { draftOfValues } from '@/agents/form/agentDraft';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';
import { roomWorld } from '@/rooms/agents/testing/roomWorld';
import { HOME } from '../../../../local-service/server';

const VALIDATE = 'agent.workspace.validate';

async function open(changes: Partial<Agent> = {}) {
  const world = await roomWorld();
  const { control, phone } = world;
  const agents = () => control.agents(HOME.userId);
  const existing = control.changeAgent(HOME.userId, agents()[0]?.id ?? '', changes);
  const draft = draftOfValues(existing);
  const save = async (
    operationId: string,
    change: Partial<AgentWorkspaceDraft>,
    agentId?: string,
  ) =>
    phone.app.desktopHost.syncCommands['agent.editor.save']?.({
      operationId,
      agentId,
      draft: { ...draft, ...change },
    });
  return { ...world, agents, save, agentId: existing.id };
}

test('the machine validates a new folder before the agent is saved, but is not asked about a new name', async () => {
  // The service has no settings for this manager's workers, but the editor adds them to what it saves.
  const { control, save, agentId, agents } = await open({
    sessionMode: 'manager',
    managerConfig: null,
  });
  control.setMachineOnline(HOME.machineId, false);
  const saved = await save('1', { displayName: 'Ada' }, agentId);
  expect(saved).toEqual({ agentId, requiresRestart: false });
  control.setMachineOnline(HOME.machineId, true);

  const refused = save('2', { displayName: 'Ada', workDir: '/nowhere' }, agentId);
  await expect(refused).rejects.toThrow(
    'agent_validation_failed:agent_validation_workdir_not_found',
  );
  expect(control.requests(VALIDATE)).toHaveLength(1);
  expect(agents()).toContainEqual(expect.objectContaining({ displayName: 'Ada', workDir: '~' }));
});

test('settings that another device changes during the test are not overwritten', async () => {
  const { control, phone, save, agentId, agents } = await open();
  const change = { description: 'Theirs' };
  phone.disturb = ({ kind, name }) => {
    if (kind === 'sent' && name === VALIDATE) control.changeAgent(HOME.userId, agentId, change);
    return 'pass';
  };
  await expect(save('1', { systemPrompt: 'Mine' }, agentId)).rejects.toThrow('agent_save_failed');
  expect(agents()).toContainEqual(expect.objectContaining({ id: agentId, ...change }));
});

test('an agent that comes from the database, because the service is out of reach, is marked as old', async () => {
  const { phone, agentId } = await open();
  const read = () => phone.app.desktopHost.syncCommands['agent.projection.get']?.(agentId);
  const { agent } = (await read()) as { agent: Agent };
  await phone.app.db.upsertAgent(HOME.userId, agent);
  phone.disturb = () => 'drop';
  expect(await read()).toMatchObject({ agent: { id: agentId }, isOld: true });
});

test('after a lost answer, a creation succeeds if the list contains a new agent with the same settings', async () => {
  const { control, save, agents, agentId } = await open();
  control.next('POST /agents', { type: 'refuse', status: 409 });
  await expect(save('1', {})).rejects.toThrow('agent_save_failed');
  const before = agents().map(({ id }) => id);
  control.next('POST /agents', { type: 'alter', answer: { agent: null } });
  const saved = (await save('2', {})) as { agentId: string };
  expect(before).toContain(agentId);
  expect(agents().map(({ id }) => id)).toEqual([saved.agentId, ...before]);
});

test('if neither the answer nor the list arrives, the creation is reported as uncertain; neither a repetition nor another form with the same text creates a second agent', async () => {
  const { control, phone, save, agents } = await open();
  const before = agents().length;
  control.next('POST /agents', { type: 'alter', answer: { agent: null } });
  phone.disturb = ({ kind, name }) => {
    if (kind === 'answer' && name === 'POST /agents')
      control.next('GET /agents', { type: 'refuse', status: 403 });
    return 'pass';
  };
  await expect(save('1', {})).rejects.toThrow('agent_save_uncertain');
  await expect(save('1', {})).rejects.toThrow('agent_save_uncertain');
  expect(await save('2', {})).toMatchObject({ agentId: agents()[0]?.id });
  expect(agents()).toHaveLength(before + 1);
});

test('a repeated save creates one agent, and a different save is refused until the first has ended', async () => {
  const { save, agents } = await open();
  const before = agents().length;
  const first = save('1', {});
  const repeated = save('1', {});
  await expect(save('2', {})).rejects.toThrow('agent_editor_busy');
  expect(await repeated).toEqual(await first);
  expect(agents()).toHaveLength(before + 1);
});
