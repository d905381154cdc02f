import { randomUUID } from 'node:crypto';
import { resolve } from 'node:path';
import type { Machine } from '@/model/machine/machine';
import type { Session, SessionPatch } from '@/model/session/session';
import { WEB_APP_URL } from '@/service/settings';
import { Clock } from '../clock';
import { Daemon, type SeedMessage } from '../daemon/daemon';
import { HttpError } from '../errors';
import type { Outbox } from '../outbox';
import { type Account, Accounts } from './accounts';
import { Agents } from './agents';
import { Machines, type OwnedMachine } from './machines';
import { Pictures } from './pictures';
import { Projects } from './projects';
import { Releases } from './releases';
import { RoomBindings } from './roomBindings';
import { RoomGuests } from './roomGuests';
import { RoomInvitations } from './roomInvitations';
import { Rooms } from './rooms';
import { Schedules } from './schedules';
import { type NewSession, Sessions } from './sessions';
import { SignIns } from './signIns';

export type MachineSeed = Partial<Machine> & { id: string };

export interface StateOptions {
  outbox: Outbox;
  /** The folder whose files the machines serve. */
  folder: string;
  /** Milliseconds between two pieces of an agent's answer. */
  beat: number;
}

/** All data of the service, in memory. */
export class ServiceState {
  readonly clock = new Clock();
  readonly accounts = new Accounts();
  readonly signIns = new SignIns();
  readonly pictures = new Pictures();
  readonly releases = new Releases();
  readonly outbox: Outbox;
  readonly sessions: Sessions;
  readonly machines: Machines;
  readonly projects: Projects;
  readonly rooms: Rooms;
  readonly roomBindings: RoomBindings;
  readonly schedules: Schedules;
  readonly roomInvitations: RoomInvitations;
  readonly guests: RoomGuests;
  readonly agents: Agents;
  /** Machines that wait to be paired, by the code that they show. */
  readonly unpaired = new Map<string, MachineSeed>();
  /** The id of the computer on which a desktop app runs. */
  thisComputer = 'machine_home';
  /** While this is set, a code is sent only after a solved captcha. */
  captchaAppId: string | null = null;
  /** `invitations`: the address to which invitations lead. `page`: the address of the page for guests. */
  webApp = { invitations: WEB_APP_URL, page: WEB_APP_URL };
  private readonly closing = new AbortController();

  constructor(private readonly options: StateOptions) {
    const { outbox, beat } = options;
    this.outbox = outbox;
    this.sessions = new Sessions(this.clock, outbox);
    this.machines = new Machines(this.accounts, outbox);
    this.projects = new Projects(this.clock, this.machines, this.sessions);
    this.rooms = new Rooms(this.clock, outbox, beat, this.closing.signal);
    this.roomBindings = new RoomBindings(this.clock, this.rooms);
    this.schedules = new Schedules(this.sessions, this.rooms);
    this.roomInvitations = new RoomInvitations(this.accounts, this.rooms);
    this.guests = new RoomGuests(this.rooms, outbox);
    this.agents = new Agents(this.clock, this.sessions, this.machines, this.rooms);
  }

  addMachine(account: Account, record: MachineSeed): OwnedMachine {
    return this.machines.add(account.user.id, record, this.newDaemon(record.id));
  }

  private newDaemon(machineId: string): Daemon {
    const { sessions, options } = this;
    const ownerOf = (sessionId: string) => {
      const session = sessions.get(sessionId);
      if (!session) throw new HttpError(404, 'session_not_found');
      return session.userId;
    };
    return new Daemon(
      {
        machine: this.machines.forDaemon(machineId),
        online: () => this.machines.find(machineId)?.record.online ?? false,
        reportAgents: (agents) => {
          const { record } = this.machines.get(machineId);
          if (agents) Object.assign(record, { agents, agentList: agents.map(({ type }) => type) });
          return { agentList: record.agentList, agents: record.agents ?? [] };
        },
        session: (id) => {
          const session = sessions.get(id);
          return session?.machineId === machineId ? session : undefined;
        },
        sessionsFor: (accountId) =>
          sessions.readableBy(accountId).filter((session) => session.machineId === machineId),
        projectFolder: (accountId, ref) => this.projects.folderOf(accountId, machineId, ref),
        updateSession: (id, patch) => void sessions.change(id, patch),
        setActivity: (id, activity) => sessions.setActivity(id, activity),
        queueChanged: (id, queue) => {
          const owner = sessions.get(id)?.userId;
          options.outbox.toFollowers(machineId, 'session.queue.update', { queue }, owner);
        },
        bindRoomAgent: (request) => {
          const userId = ownerOf(request.kivoSessionId);
          const agent = this.agents.get(userId, request.agentIdentityId);
          return this.roomBindings.bind(userId, agent, request);
        },
        restartRoomAgent: (request) =>
          this.roomBindings.restart(ownerOf(request.kivoSessionId), request),
      },
      options.folder,
      options.beat,
    );
  }

  /** Adds a session with its earlier messages. */
  addSession(input: NewSession, messages: SeedMessage[] = []): Session {
    const id = input.id ?? `sess_${randomUUID()}`;
    const workDir = resolve(this.options.folder, input.workDir);
    this.projects.ensure(input.userId, input.machineId, workDir);
    return this.sessions.add({
      machineName: this.machines.get(input.machineId).record.name,
      ...this.storeMessages(input.machineId, id, messages),
      ...input,
      id,
      workDir,
    });
  }

  /** Adds earlier messages to an existing session. */
  fillSession(id: string, messages: SeedMessage[]): void {
    const session = this.sessions.get(id);
    if (!session) throw new HttpError(404, 'session_not_found');
    this.sessions.change(id, this.storeMessages(session.machineId, id, messages));
  }

  /** Stores messages on the machine, and returns what the index says about them. */
  private storeMessages(
    machineId: string,
    sessionId: string,
    messages: SeedMessage[],
  ): SessionPatch {
    if (messages.length === 0) return {};
    const { daemon } = this.machines.get(machineId);
    daemon.seed(sessionId, messages);
    const summary = daemon.openSession(sessionId).conversation.summary();
    return {
      ...summary,
      localReady: true,
      lastBodyCommittedAt: summary.lastVisibleEventAt,
      lastActivityAt: summary.lastVisibleEventAt ?? new Date().toISOString(),
    };
  }

  close(): void {
    this.closing.abort();
    for (const { daemon } of this.machines.all()) daemon.close();
  }
}
