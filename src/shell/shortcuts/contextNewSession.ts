import { singleFlight } from '@/model/async/singleFlight';
import type { Session } from '@/model/session/session';

type NewSession = Pick<Session, 'machineId' | 'agentType' | 'workDir'> & { modelId: string };

export type ContextNewSessionPlan =
  | { kind: 'blocked-by-desktop-policy' | 'blocked-by-modal' }
  | { kind: 'openFullFlow'; reason: 'no-current-session' | 'missing-context' }
  | { kind: 'create'; sourceSession: Session; payload: NewSession };

interface Situation {
  pathname: string;
  sessions: readonly Session[];
  hasOpenModal: boolean;
  /** True on the desktop, where this shortcut creates no session. */
  desktopControlSurface: boolean;
}

export interface ContextNewSessionContext extends Situation {
  createSession(payload: NewSession): Promise<Session>;
  openFullFlow(): void;
  persistSession?(session: Session): Promise<unknown>;
  upsertSession(session: Session): void;
  navigateToSession(sessionId: string): void;
}

/**
 * Finds the session on screen by its address. Throws an error when the session's id in the path is not
 * properly encoded.
 */
export function findCurrentSession(
  pathname: string,
  sessions: readonly Session[],
): Session | undefined {
  const segment = /\/chat\/([^/?#]+)/.exec(pathname)?.[1];
  if (!segment) return sessions.find(({ id }) => pathname.includes(id));
  const sessionId = decodeURIComponent(segment);
  return sessions.find(({ id }) => id === sessionId);
}

/**
 * Plans a new session with the machine, agent, folder and model of the one on screen. If one of these is
 * unknown, the sheet for a new session is opened instead.
 */
export function planContextNewSession(situation: Situation): ContextNewSessionPlan {
  if (situation.desktopControlSurface) return { kind: 'blocked-by-desktop-policy' };
  if (situation.hasOpenModal) return { kind: 'blocked-by-modal' };
  const sourceSession = findCurrentSession(situation.pathname, situation.sessions);
  if (!sourceSession) return { kind: 'openFullFlow', reason: 'no-current-session' };

  const machineId = sourceSession.machineId.trim();
  const workDir = sourceSession.workDir.trim();
  const modelId = sourceSession.modelId?.trim();
  if (!machineId || !workDir || !modelId)
    return { kind: 'openFullFlow', reason: 'missing-context' };
  const payload = { machineId, agentType: sourceSession.agentType, workDir, modelId };
  return { kind: 'create', sourceSession, payload };
}

async function carryOut(context: ContextNewSessionContext): Promise<ContextNewSessionPlan> {
  const plan = planContextNewSession(context);
  if (plan.kind === 'openFullFlow') context.openFullFlow();
  if (plan.kind !== 'create') return plan;

  const created = await context.createSession(plan.payload);
  const session = created.machineName?.trim()
    ? created
    : { ...created, machineName: plan.sourceSession.machineName };
  await context.persistSession?.(session);
  context.upsertSession(session);
  context.navigateToSession(session.id);
  return plan;
}

/** While the answer for a new session is awaited, the same keys in the same chat create no second one. */
export const handleContextNewSessionShortcut = singleFlight(carryOut, ({ pathname }) => pathname);
