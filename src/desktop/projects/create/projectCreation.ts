import { createStore } from 'zustand/vanilla';
import { readTypedPath } from '@/machines/directory/directoryPaths';
import { isViewOnly } from '@/machines/presence/machineOwnership';
import { currentOnly } from '@/model/async/currentOnly';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import { readable } from '@/model/screen/screenModel';
import { isAbsolutePath, isHomeDirectoryAlias } from '@/projects/projectDirectory';

interface ProjectCreationState {
  /** The folder's path as the person has typed it. */
  workDir: string;
  pending: boolean;
  error: string;
  /** A number that grows each time the field should get the focus again. */
  focusWorkDirRequest: number;
}

/** These values are read again at each check, because they may change while the dialog is open. */
interface Situation {
  accountId: string | null;
  machine: Machine | undefined;
  /** Whether the host has loaded the account and is connected to the service. */
  connected: boolean;
  /** Whether the machine is online. For this computer: whether its client is running. */
  available: boolean;
}

interface ProjectCreationOptions {
  accountId: string;
  machineId: string;
  initialWorkDir: string;
  current(): Situation;
  canonicalize(target: { machineId: string; workDir: string }): Promise<{ project: Project }>;
  onCreated(project: Project): void;
  describeError(error: unknown): string;
  /** Called if the creation has failed after the dialog was closed. */
  tellFailure(text: string): void;
}

/** Creates a project from a folder of one machine. The folder's path may begin with "~". */
export function createProjectCreation(options: ProjectCreationOptions) {
  const { accountId, machineId, current } = options;
  const store = createStore<ProjectCreationState>(() => ({
    workDir: options.initialWorkDir,
    pending: false,
    error: '',
    focusWorkDirRequest: 0,
  }));
  const { getState, setState } = store;
  const attempts = currentOnly(() => current().accountId);
  let isActive = false;

  const fail = (error: string) =>
    setState((state) => ({
      pending: false,
      error,
      focusWorkDirRequest: state.focusWorkDirRequest + 1,
    }));
  const takesInput = () => isActive && !getState().pending;

  function check(workDir: string): void {
    const { machine, connected, available } = current();
    if (!isAbsolutePath(workDir) && !isHomeDirectoryAlias(workDir)) {
      throw new Error('project_context_required');
    }
    const isReachable = connected && available && machine && !machine.remoteAccessDisabledAt;
    if (!isReachable || machine.id !== machineId) throw new Error('machine_offline_error');
    if (isViewOnly(machine)) throw new Error('permission_denied');
  }

  function checkCreated(project: Project): void {
    const { machine } = current();
    if (machine?.id !== machineId || isViewOnly(machine)) throw new Error('permission_denied');
    const fits = project.id && project.machineId === machineId && isAbsolutePath(project.workDir);
    if (!fits) throw new Error('desktop_project_invalid_result');
  }

  return {
    ...readable(store),

    start(): void {
      isActive = true;
      setState({ pending: false, error: '' });
    },
    stop(): void {
      isActive = false;
      attempts.cancel();
    },

    setWorkDir(workDir: string): void {
      if (takesInput()) setState({ workDir, error: '' });
    },
    setExternalError(error: string): void {
      if (takesInput()) fail(error);
    },

    /** Never fails: an error is shown in the state. */
    async create(): Promise<void> {
      if (!takesInput() || current().accountId !== accountId) return;
      const isCurrent = attempts.begin();
      try {
        const workDir = readTypedPath(getState().workDir);
        check(workDir);
        setState({ pending: true, error: '' });
        const { project } = await options.canonicalize({ machineId, workDir });
        if (!isCurrent()) return;
        checkCreated(project);
        options.onCreated(project);
        setState({ pending: false });
      } catch (error) {
        if (isCurrent()) fail(options.describeError(error));
        else if (!isActive && current().accountId === accountId)
          options.tellFailure(options.describeError(error));
      }
    },
  };
}
