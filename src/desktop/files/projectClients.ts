import { ProjectFsClient, type RequestProjectFs } from '@/files/project-fs/projectFsClient';
import type { ProjectFsClientState } from '@/files/project-fs/projectFsState';
import { endAll } from '@/model/screen/whenever';
import { machineById, useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';

export interface ProjectTarget {
  projectId: string;
  machineId: string;
}

export interface ProjectClientPorts {
  request: RequestProjectFs;
  /** The account that the host keeps. */
  accountId(): string | null;
  subscribeAccount(listener: () => void): () => void;
}

interface ProjectClientEvents {
  changed(projectId: string, state: ProjectFsClientState): void;
  /** The project or its machine is gone, and with it the project's client. */
  projectLeft(projectId: string): void;
  /** The machine answers again, so the files can be requested. */
  machineIsBack(target: ProjectTarget): void;
  accountLeft(): void;
}

/** One client for each project with open files. It ends with the project, the machine or the account. */
export function createProjectClients(ports: ProjectClientPorts, events: ProjectClientEvents) {
  const clients = new Map<string, ProjectFsClient>();
  let accountId = ports.accountId();
  let authGeneration = 0;
  let end = () => {};

  function contextOf(projectId: string) {
    const project = useProjectsStore.getState().projects.find(({ id }) => id === projectId);
    const machine = machineById(project?.machineId);
    return project && machine ? { accountId, authGeneration, machine, project } : null;
  }

  function drop(projectId: string): void {
    clients.get(projectId)?.dispose();
    clients.delete(projectId);
  }

  function dropAll(): void {
    for (const projectId of [...clients.keys()]) drop(projectId);
  }

  function follow(): void {
    if (ports.accountId() !== accountId) {
      accountId = ports.accountId();
      authGeneration += 1;
      dropAll();
      events.accountLeft();
      return;
    }
    for (const [projectId, client] of [...clients]) {
      const context = contextOf(projectId);
      if (!context) {
        drop(projectId);
        events.projectLeft(projectId);
        continue;
      }
      const before = client.getState().availability;
      client.setContext(context);
      const { availability, leaseId } = client.getState();
      if (before !== 'ready' && availability === 'ready' && !leaseId) {
        events.machineIsBack({ projectId, machineId: context.machine.id });
      }
    }
  }

  return {
    contextOf,
    drop,
    held: (projectId: string) => clients.get(projectId),

    /** Returns the project's client, made if needed. Null if the project is not on that machine. */
    of({ projectId, machineId }: ProjectTarget): ProjectFsClient | null {
      const held = clients.get(projectId);
      if (held) return held;
      const context = contextOf(projectId);
      if (context?.machine.id !== machineId) return null;
      const client = new ProjectFsClient(ports.request);
      clients.set(projectId, client);
      client.subscribe((state) => events.changed(projectId, state));
      client.setContext(context);
      events.changed(projectId, client.getState());
      return client;
    },

    start(): void {
      end = endAll(
        ports.subscribeAccount(follow),
        useMachinesStore.subscribe(follow),
        useProjectsStore.subscribe(follow),
      );
      follow();
    },
    stop(): void {
      end();
      dropAll();
    },
  };
}
