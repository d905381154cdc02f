import type { AgentPorts } from '@/agents/agentPorts';
import { logLocalFailure } from '@/agents/localThenService';
import type { Agent } from '@/model/agent/agent';

interface List {
  isCurrent(): boolean;
  has(agentId: string): boolean;
  change(agentId: string, change: Partial<Agent>): void;
  /** Called when the service has accepted a change. No list requested before may undo the change. */
  invalidate(): void;
  tellFailed(error: unknown): void;
}

/** Pins and unpins agents. The change is shown at once, and undone if the service refuses it. */
export function agentPinning(ports: AgentPorts, list: List) {
  /** Changes that the service has not confirmed yet: the new `pinnedAt` for each agent's id. */
  const pending = new Map<string, string | null>();

  return {
    /** Shows the unconfirmed changes again. Call this after loading a list, which lacks these changes. */
    showPending(): void {
      for (const [agentId, pinnedAt] of pending) list.change(agentId, { pinnedAt });
    },

    async toggle({ id, pinnedAt: before }: Agent): Promise<void> {
      if (!list.isCurrent() || pending.has(id)) return;
      const pinnedAt = before ? null : new Date().toISOString();
      pending.set(id, pinnedAt);
      list.change(id, { pinnedAt });
      let confirmed: Agent;
      try {
        confirmed = await ports.client.updateAgent(id, { pinned: !before });
      } catch (error) {
        pending.delete(id);
        if (!ports.isSignedIn()) return;
        list.change(id, { pinnedAt: before });
        return list.tellFailed(error);
      }
      pending.delete(id);
      if (!ports.isSignedIn()) return;
      list.change(id, confirmed);
      list.invalidate();
      // The agent may have been deleted meanwhile.
      if (!list.has(id)) return;
      await ports.local.upsertAgent(ports.accountId, confirmed).catch(logLocalFailure);
    },
  };
}
