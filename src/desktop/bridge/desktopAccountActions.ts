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

/** The window's only runtime, created at the first use. Throws while the window has no host. */
function runtime(): DesktopAccountRuntime {
  if (current) return current;
  const made = new DesktopAccountRuntime(
    requireDesktopAccountSyncBridge(),
    createDesktopAccountProjection(),
    () => useAuthStore.getState().user?.id,
  );
  // The requests of all other ports wait for the host too.
  holdDesktopCalls(() => made.untilHostHasAccount());
  current = made;
  return made;
}

export const getDesktopAccountRuntimeState = (): DesktopAccountRuntimeState => runtime().getState();

export const subscribeDesktopAccountRuntimeState = (listener: () => void): (() => void) =>
  runtime().subscribeState(listener);

/** Restarts the runtime after a failure. A running runtime stays as it is. */
export const startDesktopAccountRuntime = (): Promise<void> => runtime().start();

/** Keeps the window's copy of the account up to date while a component uses this hook. */
export function useDesktopAccountSync(): DesktopAccountRuntimeState {
  const signedInId = useAuthStore((state) => state.user?.id);
  // Screens send requests in their first effects. A layout effect runs before them: the runtime
  // already listens to the host then, and the requests wait until the host has loaded this account.
  useLayoutEffect(() => runtime().retain(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: starts anew for another account
  useEffect(() => void startDesktopAccountRuntime().catch(() => {}), [signedInId]);
  return useSyncExternalStore(subscribeDesktopAccountRuntimeState, getDesktopAccountRuntimeState);
}

type Runtime = DesktopAccountRuntime;

/** The requests that desktop screens send to the host. None of them starts the runtime. */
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
