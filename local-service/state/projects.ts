import { randomUUID } from 'node:crypto';
import { win32 } from 'node:path';
import type { Project, ProjectDefaults } from '@/model/project/project';
import type { Session } from '@/model/session/session';
import type { Clock } from '../clock';
import { HttpError } from '../errors';
import type { Machines } from './machines';
import type { Sessions } from './sessions';

interface StoredProject {
  id: string;
  userId: string;
  machineId: string;
  workDir: string;
  createdAt: string;
  defaults?: ProjectDefaults;
}

/** The folders in which an account works. There is one project for each machine and folder. */
export class Projects {
  private projects: StoredProject[] = [];

  constructor(
    private readonly clock: Clock,
    private readonly machines: Machines,
    private readonly sessions: Sessions,
  ) {}

  /** Returns the id of the project, which is created if there is none yet. */
  ensure(userId: string, machineId: string, workDir: string): string {
    const known = this.projects.find(
      (project) =>
        project.userId === userId && project.machineId === machineId && project.workDir === workDir,
    );
    if (known) return known.id;
    const id = `project_${randomUUID()}`;
    this.projects.push({ id, userId, machineId, workDir, createdAt: this.clock.next() });
    return id;
  }

  list(userId: string): Project[] {
    return this.projects
      .filter((project) => project.userId === userId && this.machines.find(project.machineId))
      .map((project) => this.describe(project))
      .sort((a, b) => Date.parse(b.lastActivityAt) - Date.parse(a.lastActivityAt));
  }

  folderOf(userId: string, machineId: string, fileBrowserRef: string): string | undefined {
    return this.list(userId).find(
      (project) => project.machineId === machineId && project.fileBrowserRef === fileBrowserRef,
    )?.workDir;
  }

  sessionsOf(userId: string, id: string): Session[] {
    return this.sessionsIn(this.owned(userId, id));
  }

  setDefaults(userId: string, id: string, defaults: ProjectDefaults): Project {
    const project = this.owned(userId, id);
    project.defaults = defaults;
    return this.describe(project);
  }

  /** Deletes a project with its sessions, and returns the ids of the sessions. */
  remove(userId: string, id: string): string[] {
    const deleted = this.sessionsOf(userId, id).map((session) => this.sessions.remove(session.id));
    this.projects = this.projects.filter((project) => project.id !== id);
    return deleted.map((session) => session.id);
  }

  private owned(userId: string, id: string): StoredProject {
    const project = this.projects.find((known) => known.id === id);
    if (!project) throw new HttpError(404, 'project_not_found');
    if (project.userId !== userId) throw new HttpError(403, 'project_forbidden');
    return project;
  }

  /** Sessions of named agents belong to their agent, and not to the project. */
  private sessionsIn({ userId, machineId, workDir }: StoredProject): Session[] {
    return this.sessions
      .all(userId)
      .filter(
        (session) =>
          session.machineId === machineId &&
          session.workDir === workDir &&
          !session.agentIdentityId,
      );
  }

  private describe(project: StoredProject): Project {
    const { id, machineId, workDir, createdAt } = project;
    const { name, online } = this.machines.get(machineId).record;
    const activity = this.sessionsIn(project).map((session) => session.lastActivityAt);
    const lastActivityAt = activity.sort().at(-1) ?? createdAt;
    return {
      id,
      machineId,
      machineName: name,
      machineOnline: online,
      workDir,
      // `win32` understands paths with "\" as well as with "/".
      displayName: win32.basename(workDir),
      fileBrowserRef: `files_${id}`,
      lastActivityAt,
      createdAt,
      updatedAt: lastActivityAt,
      ...project.defaults,
    };
  }
}
