/*
 * Keeps named agents in memory and puts together what a client sees at the moment of each read.
 * The stored form has no sessions and no machine name; these are joined in from the sessions,
 * rooms and machines, so a renamed machine or a closed session needs no update here. Reading,
 * changing and removing an agent first checks its owner. Creating a room session copies the
 * agent's settings and remembers the request, so that repeating it is harmless.
 */
import { randomUUID } from 'node:crypto';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';
import { DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY } from '@/model/agent/permissionPolicy';
import type { Session } from '@/model/session/session';
import type { Clock } from '../clock';
import { HttpError } from '../errors';
import type { Machines } from './machines';
import type { Rooms } from './rooms';
import type { Sessions } from './sessions';

/** An agent as the service sends it. Clients find out by themselves whether they can edit it. */
export type SentAgent = Omit<Agent, 'isEditable'>;

/**
 * `describe` fills in the omitted fields. `userId` is there for the ownership check and is not
 * sent.
 */
type StoredAgent = Omit<SentAgent, 'sessions' | 'machineName'> & { userId: string };

export type AgentSeed = Partial<AgentWorkspaceDraft> &
  Pick<AgentWorkspaceDraft, 'displayName' | 'machineId' | 'runtimeAdapter' | 'workDir'>;

/** The named agents of the accounts. */
export class Agents {
  private readonly agents = new Map<string, StoredAgent>();
  /**
   * The ids of sessions, by the `intentId` of the request for which they were created. A repeated request
   * returns the same session.
   */
  private readonly assigned = new Map<string, string>();

  constructor(
    private readonly clock: Clock,
    private readonly sessions: Sessions,
    private readonly machines: Machines,
    private readonly rooms: Rooms,
  ) {}

  add(userId: string, draft: AgentWorkspaceDraft, id = `agent_${randomUUID()}`): SentAgent {
    // `permissionConfirmation` is taken out here so that it is neither stored nor sent back with
    // the agent.
    const { permissionConfirmation, runtimeAdapter, ...fields } = draft;
    const agent: StoredAgent = {
      ...fields,
      id,
      userId,
      runtimeAdapter: runtimeAdapter ?? '',
      avatar: null,
      availability: 'ready',
      repairAction: null,
      pinnedAt: null,
      updatedAt: this.clock.next(),
    };
    this.agents.set(id, agent);
    return this.describe(agent);
  }

  /**
   * Adds an agent for the demo or a test. Unless `seed` says otherwise, the agent has full access to the
   * machine.
   */
  seed(userId: string, seed: AgentSeed, id?: string): SentAgent {
    const ordinary = {
      description: seed.displayName,
      systemPrompt: '',
      modelId: null,
      sessionMode: 'standard',
      managerConfig: null,
      permissionPolicy: DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
    } as const;
    // `seed` is spread last, so its fields win over the ordinary ones.
    return this.add(userId, { ...ordinary, ...seed }, id);
  }

  /** Pinned agents first, then by the latest change. */
  list(userId: string): SentAgent[] {
    // `+!pinnedAt` is 0 for a pinned agent and 1 for another, so pinned against unpinned gives -1
    // and sorts first. Equal values give 0, and the later `updatedAt` decides.
    return [...this.agents.values()]
      .filter((agent) => agent.userId === userId)
      .sort((a, b) => +!a.pinnedAt - +!b.pinnedAt || b.updatedAt.localeCompare(a.updatedAt))
      .map((agent) => this.describe(agent));
  }

  get(userId: string, id: string): SentAgent {
    return this.describe(this.owned(userId, id));
  }

  change(userId: string, id: string, changes: Partial<StoredAgent>): SentAgent {
    // `updatedAt` comes last, so `changes` can't override it. For a foreign agent, `owned` throws
    // before anything is stored.
    const agent = { ...this.owned(userId, id), ...changes, updatedAt: this.clock.next() };
    this.agents.set(id, agent);
    return this.describe(agent);
  }

  pin(userId: string, id: string, pinned: boolean): SentAgent {
    return this.change(userId, id, { pinnedAt: pinned ? this.clock.next() : null });
  }

  remove(userId: string, id: string): void {
    // The agent has to be in the map still, because `get` finds its sessions and throws 404 if the
    // agent is foreign.
    for (const session of this.get(userId, id).sessions) this.sessions.remove(session.id);
    this.agents.delete(id);
    this.rooms.dismissAgent(id);
  }

  /** Creates the session with which the agent takes part in a room. */
  assign(userId: string, id: string, intentId: string, sessionId?: string): Session {
    // If the remembered session is no longer found, a new one is created and takes its place in
    // `assigned`.
    const known = this.sessions.get(this.assigned.get(intentId) ?? '');
    if (known) return known;
    const agent = this.owned(userId, id);
    // The settings are copied, so a later `change` of the agent leaves this session as it is.
    const session = this.sessions.add({
      ...(sessionId && { id: sessionId }),
      userId,
      agentIdentityId: id,
      machineId: agent.machineId,
      agentType: agent.runtimeAdapter,
      workDir: agent.workDir,
      modelId: agent.modelId,
      modelSource: 'agent',
      agentDefaultModelId: agent.modelId,
      agentSystemPrompt: agent.systemPrompt,
      title: agent.displayName,
    });
    this.assigned.set(intentId, session.id);
    return session;
  }

  private owned(userId: string, id: string): StoredAgent {
    const agent = this.agents.get(id);
    // A missing agent and a foreign one give the same 404, so the answer doesn't reveal that the
    // id exists.
    if (agent?.userId !== userId) throw new HttpError(404, 'agent_not_found');
    return agent;
  }

  private describe({ userId, ...agent }: StoredAgent): SentAgent {
    const sessions = this.sessions
      .all(userId)
      .filter((session) => session.agentIdentityId === agent.id)
      .map(({ id, machineId, lastActivityAt, title }) => {
        const bound = this.rooms.bindingOf(id);
        if (!bound) return { id, machineId, lastActivityAt, title };
        const { room, binding } = bound;
        const { status, activationMode } = binding;
        const link = { roomId: room.id, roomName: room.name, status, activationMode };
        return { id, machineId, lastActivityAt, title, room: link };
      });
    const machine = this.machines.find(agent.machineId);
    // An agent outlives its machine: it stays in the list as unavailable, without a `machineName`.
    // The stored `availability` is not touched.
    if (!machine) return { ...agent, availability: 'unavailable', repairAction: null, sessions };
    return { ...agent, machineName: machine.record.name, sessions };
  }
}
