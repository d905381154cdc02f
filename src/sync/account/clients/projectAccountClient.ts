import type { Project, ProjectDefaults } from '@/model/project/project';
import { readList, readMember } from '@/model/read/answers';
import { readProject } from '@/model/read/readProject';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';
import { hasValues, makeChange } from '@/service/makeChange';

/** Makes or changes a project. Where the answer is lost, the service's list may have it with these `values`. */
export async function requestProject(
  request: () => Promise<unknown>,
  values: Partial<Project>,
): Promise<Project> {
  let listed: Project | undefined;
  const answer = await makeChange(request, async () => {
    const projects = readList(await authApi('/projects'), 'projects', readProject);
    listed = projects.find((project) => hasValues(project, values));
    return !!listed;
  });
  return listed ?? readMember(answer, 'project', readProject);
}

/** Every failure is that of `authApi`. */
export const projectAccountClient = {
  updateDefaults: (id: string, defaults: ProjectDefaults): Promise<Project> =>
    requestProject(
      () => authApi(apiPath`/projects/${id}/defaults`, jsonRequest('PATCH', defaults)),
      { id, ...defaults },
    ),
};
