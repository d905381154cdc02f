import type { Project, ProjectDefaults } from '@/model/project/project';
import { readList, readMember } from '@/model/read/answers';
import { readProject } from '@/model/read/readProject';
import { hasValues } from '@/model/value/hasValues';
import { authApi, changeAccount } from '@/service/http/httpClient';

/** Finds a project of the service's list that has all these values. */
async function findProject(values: Partial<Project>): Promise<Project | undefined> {
  const listed = readList(await authApi('/projects'), 'projects', readProject);
  return listed.find((project) => hasValues(project, values));
}

const readAnswer = (answer: unknown) => readMember(answer, 'project', readProject);

/** Projects at the service. The errors are those of `authApi`. */
export const projectAccountClient = {
  createProject(machineId: string, workDir: string): Promise<Project> {
    const place = { machineId, workDir };
    return changeAccount(async (send) => readAnswer(await send('POST /projects', {}, place)), {
      find: () => findProject(place),
    });
  },

  updateDefaults: (projectId: string, defaults: ProjectDefaults): Promise<Project> =>
    changeAccount(
      async (send) =>
        readAnswer(await send('PATCH /projects/:projectId/defaults', { projectId }, defaults)),
      { find: () => findProject({ id: projectId, ...defaults }) },
    ),
};
