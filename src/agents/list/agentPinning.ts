import type { AgentPorts } from '@/agents/agentPorts';
import { logLocalFailure } from '@/agents/localThenService';
import type { Agent } from '@/model/agent/agent';

interface List {
  isCurrent(): boolean;
  has(agentId: string): boolean;
  change(agentId: string, change: Partial<Agent>): void;
  /** The service has taken a change, which no list that was asked for earlier may undo. */
  outdate(): void;
  tellFailed(): void;
}

/** Pins show at once, and go back when the service refuses them. */
export function agentPinning(ports: AgentPorts, list: List) {
  /** The service has yet to confirm these. */
  const pending = new Map<string, string | null>();

  return {
    /** A list that has arrived meanwhile doesn't know of them. */
    showPending(): void {
      for (const [agentId, pinnedAt] of pending) list.change(agentId, { pinnedAt });
    },

    async toggle({ id, pinnedAt: before }: Agent): Promise<void> {
      if (!list.isCurrent() || pending.has(id)) return;
      const pinnedAt = before ? null : new Date().toISOString();
      pending.set(id, pinnedAt);
      list.change(id, { pinnedAt });
      const confirmed = await ports.client.updateAgent(id, { pinned: !before }).catch(() => null);
      pending.delete(id);
      if (!ports.isSignedIn()) return;
      list.change(id, confirmed ?? { pinnedAt: before });
      if (!confirmed) return list.tellFailed();
      list.outdate();
      // It may have been deleted meanwhile.
      if (!list.has(id)) return;
      await ports.local.upsertAgent(ports.accountId, confirmed).catch(logLocalFailure);
    },
  };
}
