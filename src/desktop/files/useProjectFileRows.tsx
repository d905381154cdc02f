import { useCallback, useMemo, useState } from 'react';
import type { ProjectGroup } from '@/model/project/projectGroups';
import { useModelState } from '@/ui/useModel';
import { useDesktopProjectFilesController } from './DesktopProjectFilesController';
import { ProjectFileRow } from './ProjectFileRow';
import {
  buildProjectFileSidebarRows,
  type ProjectFileSidebarRow,
  type ProjectFilesBranch,
} from './projectFilesUi';

interface Held {
  branch?: ProjectFilesBranch;
  selected?: string;
  rows: ProjectFileSidebarRow[];
}

/** What the sidebar lists of each project's files. A tree that has not changed keeps its rows. */
export function useProjectFileRows() {
  const files = useDesktopProjectFilesController();
  const branches = useModelState(files, (state) => state.branches);
  const openProject = useModelState(files, ({ preview }) => preview?.projectId);
  const openHandle = useModelState(files, ({ preview }) => preview?.fileHandle);
  const [held] = useState(() => new Map<string, Held>());

  const fileRowsFor = useCallback(
    ({ id }: ProjectGroup) => {
      // A folder that is known only from its sessions has no files to ask for.
      if (!id) return undefined;
      const branch = branches[id];
      const selected = openProject === id ? openHandle : undefined;
      const last = held.get(id);
      if (last && last.branch === branch && last.selected === selected) return last.rows;
      const rows = buildProjectFileSidebarRows(id, branch, selected);
      held.set(id, { branch, selected, rows });
      return rows;
    },
    [branches, openProject, openHandle, held],
  );

  return useMemo(
    () => ({
      fileRowsFor,
      drawFileRow: (row: { key: string }, machineId: string) => (
        <ProjectFileRow row={row as ProjectFileSidebarRow} machineId={machineId} />
      ),
    }),
    [fileRowsFor],
  );
}
