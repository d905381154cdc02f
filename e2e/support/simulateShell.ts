import type { SessionPatch } from '@/model/session/session';
import type { DesktopSyncCommand } from '@/platform/desktopHost/bridge';

declare global {
  interface Window {
    /** Reports a change of a session to the window. */
    reportSession(sessionId: string, change: SessionPatch): void;
    /** From now on, the shell answers requests for the account. */
    startShell(): void;
  }
}

interface ShellAccount {
  accountId: string;
  sessions: SessionPatch[];
  /** The shell refuses requests for the account until `startShell` is called. */
  isStarting?: boolean;
}

/**
 * Simulates a native shell, the program around the desktop's window. The shell knows one machine with these
 * sessions, and has downloaded a new version of the app. This function runs in the page before the app
 * starts.
 */
export function simulateShell({ accountId, sessions, isStarting }: ShellAccount): void {
  const common = {
    userId: accountId,
    machineId: 'mac',
    agentType: 'codex',
    status: 'active',
    createdAt: new Date().toISOString(),
  };
  const stored = new Map(sessions.map((session) => [session.id, { ...common, ...session }]));
  const connectivity = {
    phase: 'connected',
    reason: 'initial_connect',
    retryable: true,
    retryAttempt: 0,
    closeCode: null,
    closeReason: null,
    nextRetryAt: null,
    disconnectedAt: null,
    lastConnectedAt: 1,
    connectionId: 'shell',
  };
  let revision = 1;
  const answer = async (value: unknown) => ({ ok: true, value });
  const refusal = { ok: false, error: { code: 'BUSY', message: 'Starting', retryable: true } };
  window.startShell = () => {
    isStarting = false;
  };
  const listeners = new Set<(event: object) => void>();
  window.reportSession = (sessionId, change) => {
    const value = { ...stored.get(sessionId), ...change };
    revision += 1;
    for (const listener of listeners) {
      listener({ revision, accountId, type: 'session-upsert', value });
    }
  };
  Object.assign(window, {
    vantorelDesktop: {
      sync: {
        async getState() {
          if (isStarting) return refusal;
          // Measurements begin at this mark.
          performance.mark('snapshot');
          return answer({
            revision,
            accountId,
            status: { phase: 'ready', remoteResolved: true, connectivity },
            sessions: [...stored.values()],
            machines: [
              { id: 'mac', name: 'Mac', online: true, role: 'owner', agentList: ['codex'] },
            ],
            projects: [],
          });
        },
        subscribe(listener: (event: object) => void) {
          listeners.add(listener);
          return () => listeners.delete(listener);
        },
        command({ operation }: DesktopSyncCommand) {
          // Shows a journey that the window has sent this request to the shell.
          performance.mark(operation);
          return answer(null);
        },
      },
      account: { execute: () => answer(null) },
      control: {
        updates: {
          getState: () => answer({ status: 'downloaded', currentVersion: '1.0.0' }),
          subscribe: () => () => {},
          installNow() {
            // Shows a journey that the app has requested the installation.
            performance.mark('installed');
            return answer(null);
          },
        },
      },
      data: { query: () => answer([]) },
    },
  });
}
