import type { Project, ProjectDefaults } from '@/model/project/project';
import { readMember } from '@/model/read/answers';
import { readProject } from '@/model/read/readProject';
import { apiPath, jsonRequest } from '@/service/http/apiRequests';
import { authApi } from '@/service/http/httpClient';

/** Every failure is that of `authApi`. */
export const projectAccountClient = {
  async updateDefaults(projectId: string, defaults: ProjectDefaults): Promise<Project> {
    const path = apiPath`/projects/${projectId}/defaults`;
    return readMember(await authApi(path, jsonRequest('PATCH', defaults)), 'project', readProject);
  },
};
