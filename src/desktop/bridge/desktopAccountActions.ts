import { useEffect, useLayoutEffect, useSyncExternalStore } from 'react';
import { createDesktopAccountProjection } from '@/desktop/bridge/accountProjection';
import {
  DesktopAccountRuntime,
  type DesktopAccountRuntimeState,
  requireDesktopAccountSyncBridge,
} from '@/desktop/bridge/desktopAccountRuntime';
import { holdDesktopCalls } from '@/platform/desktopHost/call';
import { useAuthStore } from '@/service/sign-in/authStore';

let current: DesktopAccountRuntime | undefined;

/** The window's one runtime, made on first use. Without a host that fails, and is tried again. */
function runtime(): DesktopAccountRuntime {
  if (current) return current;
  const made = new DesktopAccountRuntime(
    requireDesktopAccountSyncBridge(),
    createDesktopAccountProjection(),
    () => useAuthStore.getState().user?.id,
  );
  holdDesktopCalls(() => made.untilFollowed());
  current = made;
  return made;
}

export const getDesktopAccountRuntimeState = (): DesktopAccountRuntimeState => runtime().getState();

export const subscribeDesktopAccountRuntimeState = (listener: () => void): (() => void) =>
  runtime().subscribeState(listener);

/** Starts a runtime that has failed again; does nothing to one that runs. */
export const startDesktopAccountRuntime = (): Promise<void> => runtime().start();

/** Follows the account that the host keeps, which runs as long as a component uses this. */
export function useDesktopAccountSync(): DesktopAccountRuntimeState {
  const signedInId = useAuthStore((state) => state.user?.id);
  // Screens ask the host in their first effects, which must wait until it has told whom it keeps.
  useLayoutEffect(() => runtime().retain(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the host may have followed before the window
  useEffect(() => void startDesktopAccountRuntime().catch(() => {}), [signedInId]);
  return useSyncExternalStore(subscribeDesktopAccountRuntimeState, getDesktopAccountRuntimeState);
}

type Runtime = DesktopAccountRuntime;

/** What desktop screens ask of the host. None of these starts the runtime. */
export const desktopAccountActions = {
  createSession: (...args: Parameters<Runtime['createSession']>) =>
    runtime().createSession(...args),
  clearLocalData: () => runtime().clearLocalData(),
  reconcile: (reason?: string) => runtime().reconcile(reason),
  syncVisibleSessionBody: (sessionId: string) => runtime().syncVisibleSessionBody(sessionId),
  reconnect: (reason?: string) => runtime().reconnect(reason),
  loadProjectSessions: (...args: Parameters<Runtime['loadProjectSessions']>) =>
    runtime().loadProjectSessions(...args),
  persistSession: (...args: Parameters<Runtime['persistSession']>) =>
    runtime().persistSession(...args),
  deleteSession: (...args: Parameters<Runtime['deleteSession']>) =>
    runtime().deleteSession(...args),
  updateSessionUserState: (...args: Parameters<Runtime['updateSessionUserState']>) =>
    runtime().updateSessionUserState(...args),
  markSessionRead: (...args: Parameters<Runtime['markSessionRead']>) =>
    runtime().markSessionRead(...args),
  deleteProject: (projectId: string) => runtime().deleteProject(projectId),
  canonicalizeProject: (...args: Parameters<Runtime['canonicalizeProject']>) =>
    runtime().canonicalizeProject(...args),
  resolveProjectAliases: () => runtime().resolveProjectAliases(),
  observeMachine: (machineId: string) => runtime().observeMachine(machineId),
  unobserveMachine: (machineId: string) => runtime().unobserveMachine(machineId),
  requestMachineOperation: (
    operation: string,
    machineId: string,
    params: Record<string, unknown>,
    waits: { connectTimeoutMs?: number; responseTimeoutMs?: number } = {},
  ) =>
    runtime().requestMachineOperation(
      operation,
      machineId,
      params,
      waits.connectTimeoutMs,
      waits.responseTimeoutMs,
    ),
  publishMachineEvent: (...args: Parameters<Runtime['publishMachineEvent']>) =>
    runtime().publishMachineEvent(...args),
  setNetworkOnline: (online: boolean) => runtime().setNetworkOnline(online),
};
