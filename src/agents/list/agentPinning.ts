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

/** The time of the pin, or null. */
type Pin = Pick<Agent, 'pinnedAt'>;

/** Pins and unpins agents. The change is shown at once, and undone if the service refuses it. */
export function agentPinning(ports: AgentPorts, list: List) {
  /** For each agent whose pin is being changed: the newest choice, and the last pin that the service has confirmed. */
  const pending = new Map<string, { chosen: Pin; confirmed: Pin }>();

  return {
    /** Shows the unconfirmed changes again. Call this after loading a list, which lacks these changes. */
    showPending(): void {
      for (const [agentId, { chosen }] of pending) list.change(agentId, chosen);
    },

    async toggle({ id, pinnedAt }: Agent): Promise<void> {
      if (!list.isCurrent()) return;
      const chosen = { pinnedAt: pinnedAt ? null : new Date().toISOString() };
      const pin = pending.get(id) ?? { chosen, confirmed: { pinnedAt } };
      pin.chosen = chosen;
      pending.set(id, pin);
      list.change(id, chosen);
      const [end] = await Promise.allSettled([ports.client.updateAgent(id, { pinned: !pinnedAt })]);
      if (end.status === 'fulfilled') pin.confirmed = end.value;
      // The person has pressed again meanwhile. The answer to that press decides what is shown.
      if (pin.chosen !== chosen) return;
      pending.delete(id);
      if (!ports.isSignedIn()) return;
      list.change(id, pin.confirmed);
      if (end.status === 'rejected') return list.tellFailed(end.reason);
      list.invalidate();
      // The agent may have been deleted meanwhile.
      if (!list.has(id)) return;
      await ports.local.upsertAgent(ports.accountId, end.value).catch(logLocalFailure);
    },
  };
}
