import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { Project } from '@/model/project';
import type { Session } from '@/model/session';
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
}

/** The folders that an account works in: one project for each machine and folder. */
export class Projects {
  private projects: StoredProject[] = [];

  constructor(
    private readonly clock: Clock,
    private readonly machines: Machines,
    private readonly sessions: Sessions,
  ) {}

  ensure(userId: string, machineId: string, workDir: string, id?: string): Project {
    let project = this.projects.find(
      (known) =>
        known.userId === userId && known.machineId === machineId && known.workDir === workDir,
    );
    if (!project) {
      const createdAt = this.clock.next();
      project = { id: id ?? `project_${randomUUID()}`, userId, machineId, workDir, createdAt };
      this.projects.push(project);
    }
    return this.describe(project);
  }

  list(userId: string): Project[] {
    return this.projects
      .filter((project) => project.userId === userId && this.machines.find(project.machineId))
      .map((project) => this.describe(project))
      .sort((a, b) => Date.parse(b.lastActivityAt) - Date.parse(a.lastActivityAt));
  }

  sessionsOf(userId: string, id: string): Session[] {
    const project = this.projects.find((known) => known.id === id);
    if (!project) throw new HttpError(404, 'project_not_found');
    if (project.userId !== userId) throw new HttpError(403, 'project_forbidden');
    return this.sessionsIn(project);
  }

  /** Removes a project with its sessions and gives their ids. */
  remove(userId: string, id: string): string[] {
    const deleted = this.sessionsOf(userId, id).map((session) => this.sessions.remove(session.id));
    this.projects = this.projects.filter((project) => project.id !== id);
    return deleted.map((session) => session.id);
  }

  private sessionsIn({ userId, machineId, workDir }: StoredProject): Session[] {
    return this.sessions
      .all(userId)
      .filter((session) => session.machineId === machineId && session.workDir === workDir);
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
      displayName: basename(workDir),
      lastActivityAt,
      createdAt,
      updatedAt: lastActivityAt,
    };
  }
}
