import { create } from 'zustand';
import type { Project } from '@/model/project/project';
import { deepEqual } from '@/model/value/deepEqual';

export interface ProjectsStore {
  /** Not sorted. Each list sorts the projects itself. */
  projects: Project[];
  setProjects: (projects: Project[]) => void;
  upsertProject: (project: Project) => void;
  removeProject: (id: string) => void;
}

export const useProjectsStore = create<ProjectsStore>()((set) => ({
  projects: [],
  setProjects: (projects) =>
    set((state) => (deepEqual(projects, state.projects) ? state : { projects })),
  upsertProject: (project) =>
    set((state) => ({ projects: [project, ...without(state.projects, project.id)] })),
  removeProject: (id) => set((state) => ({ projects: without(state.projects, id) })),
}));

function without(projects: Project[], id: string): Project[] {
  return projects.filter((project) => project.id !== id);
}
