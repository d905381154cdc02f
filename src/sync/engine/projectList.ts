import { keyedQueue } from '@/model/async/keyedQueue';
import type { Project } from '@/model/project/project';
import { lacks, readList, withKnownRecords } from '@/model/read/answers';
import { readProject } from '@/model/read/readProject';
import { logFailure } from '@/sync/engine/logFailure';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';

type Edit = (projects: Project[]) => Project[];

/** The account's projects. Each change rewrites the whole table, so changes run one after the other. */
export class ProjectList {
  private readonly queue = keyedQueue<'projects'>();
  /** Changes made on this device. They are applied again to a list that was requested before the change. */
  private readonly edits: Edit[] = [];
  /** The last list with all fields that the service sends. The table has no columns for some of them. */
  private published: Map<string, Project>;

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'api' | 'onChange'>,
    shown: readonly Project[] = [],
  ) {
    this.published = byId(shown);
  }

  /** Returns the function that shows the stored projects, or null if they can't be read. */
  async readStored(): Promise<(() => void) | null> {
    const projects = await this.read().catch(() => null);
    return projects && (() => this.options.onChange.onProjectsChange(projects));
  }

  /**
   * Fetches the service's list. Returns the function that stores it, or null without an answer. With
   * `machineIds`, that function leaves out the projects of other machines.
   */
  async request(): Promise<((machineIds?: readonly string[]) => Promise<void>) | null> {
    const requestedAt = this.edits.length;
    try {
      const listed = readList(await this.options.api('/projects'), 'projects', readProject);
      return async (machineIds) => {
        await this.rewrite((current) => {
          const all = withKnownRecords(listed, current);
          return this.edits
            .slice(requestedAt)
            .reduce((list, edit) => edit(list), machineIds ? onMachines(all, machineIds) : all);
        });
        this.options.onChange.onListAnswer('projects', 'answered');
      };
    } catch (error) {
      this.options.onChange.onListAnswer('projects', 'failed');
      logFailure('GET /projects failed', error);
      return null;
    }
  }

  /**
   * Stores a project that was created or changed on this device. If it lacks defaults, the known ones stay.
   */
  save(project: Project): Promise<void> {
    return this.edit((projects) => {
      const lacksDefaults = project.defaultAgentType === undefined;
      const current = lacksDefaults && projects.find(({ id }) => id === project.id);
      return [{ ...current, ...project }, ...without(projects, project.id)];
    });
  }

  remove(projectId: string): Promise<void> {
    return this.edit((projects) => without(projects, projectId));
  }

  /** Asks the service whether the project was deleted. */
  async isGone(projectId: string): Promise<boolean> {
    return lacks(readList(await this.options.api('/projects'), 'projects', readProject), projectId);
  }

  keepMachines(machineIds: readonly string[]): Promise<void> {
    return this.rewrite((current) => {
      const kept = onMachines(current, machineIds);
      return kept.length < current.length ? kept : current;
    });
  }

  private async read(): Promise<Project[]> {
    const stored = await this.options.store.getProjects();
    return stored.map((project) => ({ ...this.published.get(project.id), ...project }));
  }

  private edit(edit: Edit): Promise<void> {
    this.edits.push(edit);
    return this.rewrite(edit);
  }

  private rewrite(edit: Edit): Promise<void> {
    const { store, onChange } = this.options;
    return this.queue.run('projects', async () => {
      const current = await this.read();
      const projects = edit(current);
      if (projects === current) return;
      await store.putProjects(projects);
      this.published = byId(projects);
      onChange.onProjectsChange(projects);
    });
  }
}

const byId = (projects: readonly Project[]) =>
  new Map(projects.map((project) => [project.id, project]));

const without = (projects: Project[], projectId: string): Project[] =>
  projects.filter(({ id }) => id !== projectId);

const onMachines = (projects: Project[], machineIds: readonly string[]): Project[] =>
  projects.filter(({ machineId }) => machineIds.includes(machineId));
