import { type Href, usePathname } from 'expo-router';
import { createStore } from 'zustand/vanilla';
import { sessionIdOfPath } from '@/desktop/window/place/recoveryHref';
import { useModelState } from '@/ui/useModel';

export interface OpenWorker {
  id: string;
  title: string;
}

/** The workers whose chats cover the chats of their managers, by the manager's session id. */
const openWorkers = createStore<Record<string, OpenWorker | undefined>>(() => ({}));

export const openWorker = (managerId: string, worker: OpenWorker): void =>
  openWorkers.setState({ [managerId]: worker });

/** Closes the worker that covers this session's chat. */
export const uncoverSession = (sessionId: string): void =>
  openWorkers.setState({ [sessionId]: undefined });

/** To be called when the person opens a page. If it is a manager's chat, the worker above it closes. */
export function uncoverPage(href: Href): void {
  const sessionId = typeof href === 'string' && sessionIdOfPath(href);
  if (sessionId) uncoverSession(sessionId);
}

export const useOpenWorker = (managerId: string): OpenWorker | undefined =>
  useModelState(openWorkers, (workers) => workers[managerId]);

/** The session whose chat the person sees. It is the worker's if a worker covers its manager. */
export function useShownSessionId(): string | null {
  const sessionId = sessionIdOfPath(usePathname());
  return useOpenWorker(sessionId ?? '')?.id ?? sessionId;
}
