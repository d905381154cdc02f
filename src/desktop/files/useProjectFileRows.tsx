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

interface ShownRows {
  branch?: ProjectFilesBranch;
  selected?: string;
  rows: ProjectFileSidebarRow[];
}

/**
 * The rows of each project's files in the sidebar. An unchanged tree keeps its row objects, so that the
 * sidebar does not draw them again.
 */
export function useProjectFileRows() {
  const files = useDesktopProjectFilesController();
  const branches = useModelState(files, (state) => state.branches);
  const openProject = useModelState(files, ({ preview }) => preview?.projectId);
  const openPath = useModelState(files, ({ preview }) => preview?.file.path);
  const [shownRows] = useState(() => new Map<string, ShownRows>());

  const fileRowsFor = useCallback(
    ({ id }: ProjectGroup) => {
      // A project without an id is only known from its sessions, so its files can't be requested.
      if (!id) return undefined;
      const branch = branches[id];
      const selected = openProject === id ? openPath : undefined;
      const last = shownRows.get(id);
      if (last && last.branch === branch && last.selected === selected) return last.rows;
      const rows = buildProjectFileSidebarRows(id, branch, selected);
      shownRows.set(id, { branch, selected, rows });
      return rows;
    },
    [branches, openProject, openPath, shownRows],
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
