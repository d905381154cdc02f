import type { Session } from '@/model/session/session';

const machines = new Map<string, string>();

/** Called for each session that is read from the database or written to it. */
export function noteMachines(sessions: readonly Pick<Session, 'id' | 'machineId'>[]): void {
  for (const { id, machineId } of sessions) machines.set(id, machineId);
}

/**
 * The id of the machine that has the session. Undefined if the session was neither read nor written since the start. The
 * answer needs no query, so that it doesn't have to wait for a busy database.
 */
export const knownMachineOf = (sessionId: string): string | undefined => machines.get(sessionId);
