import { onTestFinished, vi } from 'vitest';
import type { AuthUser } from '@/model/account/authUser';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import type { Session } from '@/model/session/session';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { refreshSessionUnreadCounts } from '@/projects/sessionUnreadCounts';
import { useAuthStore } from '@/service/sign-in/authStore';

export const aMachine = (id: string, fields: Partial<Machine> = {}): Machine => ({
  id,
  name: id,
  os: '',
  agentList: [],
  paired: true,
  online: true,
  lastSeen: '',
  autoUpgrade: 'none',
  ...fields,
});

export const aProject = (machineId: string, workDir: string, lastActivityAt = ''): Project => ({
  id: `id of ${workDir}`,
  machineId,
  machineName: '',
  machineOnline: true,
  workDir,
  displayName: '',
  lastActivityAt,
  createdAt: '',
  updatedAt: '',
});

export const aSession = (id: string, fields: Partial<Session> = {}): Session => ({
  id,
  machineId: 'X',
  workDir: '/app',
  userId: 'me',
  agentType: 'codex',
  title: id,
  status: 'active',
  lastActivityAt: '',
  createdAt: '',
  updatedAt: '',
  ...fields,
});

/** The service's answer for a project without sessions. */
export const NO_SESSIONS = { loaded: 0, hasMore: false, nextBefore: null };

export const signInAs = (id: string) => useAuthStore.setState({ user: { id } as AuthUser });

/** Fills the stores and starts fake timers. Returns a runtime of mocks. */
export function fillStores(held: {
  machines?: Machine[];
  projects?: Project[];
  sessions?: Session[];
}) {
  vi.useFakeTimers({ now: new Date('2026-03-15T10:00:00Z') });
  onTestFinished(() => void vi.useRealTimers());
  signInAs('me');
  useMachinesStore.getState().setMachines(held.machines ?? [aMachine('X')]);
  useProjectsStore.getState().setProjects(held.projects ?? []);
  useSessionsStore.getState().setSessions(held.sessions ?? []);
  refreshSessionUnreadCounts(held.sessions ?? []);

  let relay = { phase: 'connected' } as RelayConnectivitySnapshot;
  const listeners = new Set<(snapshot: RelayConnectivitySnapshot) => void>();
  const done = () => vi.fn(async (..._: unknown[]) => {});
  return {
    observeMachine: vi.fn(async () => true),
    unobserveMachine: done(),
    requestMachine: vi.fn(async () => listing('/home/me/src')),
    loadProjectSessions: vi.fn(async () => NO_SESSIONS),
    deleteProject: done(),
    persistProject: done(),
    deleteSession: done(),
    updateSessionUserState: done(),
    markSessionRead: done(),
    getConnectivitySnapshot: () => relay,
    subscribeConnectivity(listener: (snapshot: RelayConnectivitySnapshot) => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    setRelayPhase(phase: RelayConnectivitySnapshot['phase']) {
      relay = { ...relay, phase };
      for (const listener of listeners) listener(relay);
    },
  };
}

/** A machine's answer to the question for a folder's absolute path. */
export const listing = (path: unknown) => ({ ok: true, payload: { path } }) as RelayResponseFrame;
