import type { RequestProjectFs } from '@/files/project-fs/projectFsClient';
import { ProjectPathClient, type ProjectTreeState } from '@/files/project-fs/projectPathClient';
import { endAll } from '@/model/screen/whenever';
import { machineById, useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { onMachineReturn } from '@/sync/relay/status/machineConnection';

export interface ProjectTarget {
  projectId: string;
  machineId: string;
}

export interface ProjectClientPorts {
  request: RequestProjectFs;
  /** The account that the host syncs. */
  accountId(): string | null;
  subscribeAccount(listener: () => void): () => void;
}

interface ProjectClientEvents {
  changed(projectId: string, state: ProjectTreeState): void;
  /** The project or its machine was removed, and with it the project's client. */
  projectRemoved(projectId: string): void;
  /** The machine is online again, or allows access to its files again. */
  machineReturned(target: ProjectTarget): void;
  /** The machine can be reached again. Its record may not have changed, if only this computer had no connection. */
  connectionReturned(target: ProjectTarget): void;
  accountChanged(): void;
}

/** Keeps a client for each project whose files are open, until the project, machine or account changes. */
export function createProjectClients(ports: ProjectClientPorts, events: ProjectClientEvents) {
  const clients = new Map<string, ProjectPathClient>();
  const connectionWatches = new Map<string, () => void>();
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
    connectionWatches.get(projectId)?.();
    connectionWatches.delete(projectId);
  }

  function dropAll(): void {
    for (const projectId of [...clients.keys()]) drop(projectId);
  }

  function update(): void {
    if (ports.accountId() !== accountId) {
      accountId = ports.accountId();
      authGeneration += 1;
      dropAll();
      events.accountChanged();
      return;
    }
    for (const [projectId, client] of [...clients]) {
      const context = contextOf(projectId);
      if (!context || context.machine.id !== client.machineId) {
        drop(projectId);
        events.projectRemoved(projectId);
        continue;
      }
      const before = client.getState().availability;
      client.setContext(context);
      if (before !== 'ready' && client.getState().availability === 'ready') {
        events.machineReturned({ projectId, machineId: context.machine.id });
      }
    }
  }

  return {
    contextOf,
    existing: (projectId: string) => clients.get(projectId),

    /** Returns the project's client, created if needed. Null if the project is not on that machine. */
    of({ projectId, machineId }: ProjectTarget): ProjectPathClient | null {
      const existing = clients.get(projectId);
      if (existing) return existing;
      const context = contextOf(projectId);
      if (context?.machine.id !== machineId) return null;
      const client = new ProjectPathClient(ports.request, context);
      clients.set(projectId, client);
      client.subscribe((state) => events.changed(projectId, state));
      const whenBack = () => events.connectionReturned({ projectId, machineId });
      connectionWatches.set(projectId, onMachineReturn(machineId, whenBack));
      events.changed(projectId, client.getState());
      return client;
    },

    start(): void {
      end = endAll(
        ports.subscribeAccount(update),
        useMachinesStore.subscribe(update),
        useProjectsStore.subscribe(update),
      );
      update();
    },
    stop(): void {
      end();
      dropAll();
    },
  };
}
