import { createContext, type ReactNode, useContext } from 'react';
import {
  desktopAccountActions,
  getDesktopAccountRuntimeState,
  subscribeDesktopAccountRuntimeState,
} from '@/desktop/bridge/desktopAccountActions';
import { saveDesktopFileStream } from '@/platform/desktopHost/files';
import { addressOfFile } from '@/platform/fileDrop';
import { focusTestId } from '@/ui/desktop/focusTestId';
import { useModel } from '@/ui/useModel';
import { createProjectFiles, type ProjectFiles, type ProjectFilesPorts } from './projectFiles';

const ports: ProjectFilesPorts = {
  request: (machineId, method, params) =>
    desktopAccountActions.requestMachineOperation(method, machineId, params),
  accountId: () => getDesktopAccountRuntimeState().accountId,
  subscribeAccount: subscribeDesktopAccountRuntimeState,
  saveStream: saveDesktopFileStream,
  addressOf: addressOfFile,
  revoke: URL.revokeObjectURL,
  focus: focusTestId,
};

const Controller = createContext<ProjectFiles | null>(null);

const selectNothing = () => null;

/**
 * Provides one model of the projects' files for all components inside. The provider itself selects nothing
 * from the model, so that a change does not draw it again.
 */
export function DesktopProjectFilesControllerProvider({ children }: { children: ReactNode }) {
  const [, files] = useModel(() => createProjectFiles(ports), [], { select: selectNothing });
  return <Controller value={files}>{children}</Controller>;
}

export function useDesktopProjectFilesController(): ProjectFiles {
  const files = useContext(Controller);
  if (!files) throw new Error('DesktopProjectFilesControllerProvider is missing');
  return files;
}
