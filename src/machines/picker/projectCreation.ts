import { createStore } from 'zustand/vanilla';
import { describeFailure } from '@/i18n/describeFailure';
import type { Project } from '@/model/project/project';
import { readable } from '@/model/screen/screenModel';

interface Dependencies {
  create(directory: string): Promise<Project | null>;
  onCreated(project: Project): void;
}

/** Chooses a directory on one machine's card, and creates a project from it. */
export function createProjectCreation(directory: string, { create, onCreated }: Dependencies) {
  const store = createStore(() => ({
    directory,
    browsing: false,
    creating: false,
    /** Empty for a failure without a message. */
    failure: null as string | null,
  }));

  return {
    ...readable(store),
    browse: () => store.setState({ browsing: true }),
    closeBrowser: () => store.setState({ browsing: false }),
    choose: (chosen: string) => store.setState({ directory: chosen, browsing: false }),

    async create(): Promise<void> {
      const chosen = store.getState().directory.trim();
      if (!chosen || store.getState().creating) return;
      store.setState({ creating: true, failure: null });
      try {
        const project = await create(chosen);
        if (project) onCreated(project);
      } catch (error) {
        store.setState({ failure: describeFailure(error) });
      } finally {
        store.setState({ creating: false });
      }
    },
  };
}

export type ProjectCreation = ReturnType<typeof createProjectCreation>;
