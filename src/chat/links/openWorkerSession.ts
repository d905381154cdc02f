import { canOpenWorkerSession } from '@/chat-page/workerSessionLinks';
import type { Session } from '@/model/session/session';

interface WorkerSessionOpener {
  /** The manager's session. */
  session: Session | null | undefined;
  userId: string | null | undefined;
  getSession(sessionId: string): Promise<Session>;
  persistSession(session: Session): Promise<void>;
  open(worker: Session): void;
  onUnavailable(): void;
}

/** Opens a worker's session from a link in its manager's conversation. Never rejects. */
export async function openWorkerSession(
  workerId: string,
  { session, userId, ...opener }: WorkerSessionOpener,
): Promise<void> {
  if (!session || !userId) return;
  try {
    const worker = await opener.getSession(workerId);
    if (!canOpenWorkerSession(session, worker, userId)) return opener.onUnavailable();
    await opener.persistSession(worker);
    opener.open(worker);
  } catch {
    opener.onUnavailable();
  }
}
