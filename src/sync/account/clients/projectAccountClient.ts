import type { Project, ProjectDefaults } from '@/model/project/project';
import { readList, readMember } from '@/model/read/answers';
import { readProject } from '@/model/read/readProject';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';
import { hasValues, makeOrFind } from '@/service/makeChange';

/** Creates or changes a project. If the answer is lost, looks for a listed project with these `values`. */
export const requestProject = (
  request: () => Promise<unknown>,
  values: Partial<Project>,
): Promise<Project> =>
  makeOrFind(
    async () => readMember(await request(), 'project', readProject),
    async () => {
      const listed = readList(await authApi('/projects'), 'projects', readProject);
      return listed.find((project) => hasValues(project, values));
    },
  );

/** Projects at the service. The errors are those of `authApi`. */
export const projectAccountClient = {
  updateDefaults: (id: string, defaults: ProjectDefaults): Promise<Project> =>
    requestProject(
      () => authApi(apiPath`/projects/${id}/defaults`, jsonRequest('PATCH', defaults)),
      { id, ...defaults },
    ),
};
