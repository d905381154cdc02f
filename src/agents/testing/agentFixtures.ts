import { onTestFinished, vi } from 'vitest';
import type { AgentPorts } from '@/agents/agentPorts';
import type { Agent } from '@/model/agent/agent';
import type { MachineAgentInfo } from '@/model/machine/machine';
import { readAgent } from '@/model/read/readAgent';
import type { ScreenModel } from '@/model/screen/screenModel';
import { clearAgentListSnapshots } from '@/model/stores/agentListSnapshot';
import { aMachine } from '@/projects/testing/accountFixtures';

export const anAgent = (id: string, fields: Partial<Agent> = {}) =>
  readAgent({
    id,
    displayName: id,
    description: 'Helps',
    machineId: 'X',
    runtimeAdapter: 'codex',
    workDir: '/app',
    availability: 'ready',
    ...fields,
  }) as Agent;

export const machineWith = (id: string, ...agents: MachineAgentInfo[]) => aMachine(id, { agents });

export const NOT_FOUND = Object.assign(new Error('agent_not_found'), { code: 'NOT_FOUND' });

/** Waits until all answers have been handled, except those that `holdNext` holds back. */
export const settle = () => new Promise((resolve) => setTimeout(resolve));

/** Holds back the answer to the next call. Pass the answer to the returned function to let it arrive. */
export function holdNext<Value>(call: { mockReturnValueOnce(answer: Promise<Value>): unknown }) {
  let answer: (value: Value) => void = () => {};
  call.mockReturnValueOnce(new Promise<Value>((resolve) => (answer = resolve)));
  return (value: Value) => {
    answer(value);
    return settle();
  };
}

/** A service and a local store in memory, which start with the same agents. */
export function fakeAgentPorts(...agents: Agent[]) {
  clearAgentListSnapshots();
  const quiet = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => quiet.mockRestore());
  const service = new Map(agents.map((agent) => [agent.id, agent]));
  const stored = new Map(service);
  function change(id: string, fields: object): Agent {
    const agent = anAgent(id, { ...service.get(id), ...fields });
    service.set(id, agent);
    return agent;
  }
  type Client = AgentPorts['client'];
  type Local = AgentPorts['local'];
  const ports = {
    accountId: 'me',
    isSignedIn: vi.fn(() => true),
    validate: vi.fn<AgentPorts['validate']>(async () => {}),
    client: {
      listAgents: vi.fn<Client['listAgents']>(async () => [...service.values()]),
      getAgent: vi.fn<Client['getAgent']>(
        async (id) => service.get(id) ?? Promise.reject(NOT_FOUND),
      ),
      createAgent: vi.fn<Client['createAgent']>(async (draft) =>
        change(`new${service.size}`, draft),
      ),
      updateAgent: vi.fn<Client['updateAgent']>(async (id, fields) => {
        if (!service.has(id)) throw NOT_FOUND;
        const pinnedAt = 'pinned' in fields && fields.pinned ? '2026-01-01T00:00:00Z' : null;
        return change(id, 'pinned' in fields ? { pinnedAt } : fields);
      }),
      deleteAgent: vi.fn<Client['deleteAgent']>(async (id) => void service.delete(id)),
      recoverAgent: vi.fn<Client['recoverAgent']>(async (id) =>
        change(id, { availability: 'ready', repairAction: null }),
      ),
      setAgentAvatar: vi.fn<Client['setAgentAvatar']>(),
      removeAgentAvatar: vi.fn<Client['removeAgentAvatar']>(),
    },
    local: {
      getAgent: vi.fn<Local['getAgent']>(async (_, id) => stored.get(id) ?? null),
      getAgents: vi.fn<Local['getAgents']>(async () => [...stored.values()]),
      upsertAgent: vi.fn<Local['upsertAgent']>(
        async (_, agent) => void stored.set(agent.id, agent),
      ),
      removeAgent: vi.fn<Local['removeAgent']>(async (_, id) => void stored.delete(id)),
      replaceAgents: vi.fn<Local['replaceAgents']>(async (_, listed) => {
        stored.clear();
        for (const agent of listed) stored.set(agent.id, agent);
      }),
      deleteSession: vi.fn<Local['deleteSession']>(async () => {}),
    },
  } satisfies AgentPorts;
  return { ...ports, service, stored, change };
}

export function started<Model extends ScreenModel<unknown>>(model: Model): Model {
  model.start?.();
  onTestFinished(() => model.stop?.());
  return model;
}
