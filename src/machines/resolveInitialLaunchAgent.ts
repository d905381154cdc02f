/** Offered where a machine reports no agent that can be launched. */
export const FALLBACK_LAUNCH_AGENT = 'codex';

interface Candidates {
  agentList: readonly string[];
  /** What the caller asks for. */
  initialAgentType?: string | null;
  /** What was launched last on the machine. */
  lastAgentType?: string | null;
}

/** The agent that a new session starts with. "pi", the service's own, only when it is asked for. */
export function resolveInitialLaunchAgent(candidates: Candidates): string {
  const { agentList, initialAgentType, lastAgentType } = candidates;
  return (
    [initialAgentType, lastAgentType].find((type) => type && agentList.includes(type)) ??
    agentList.find((type) => type !== 'pi') ??
    FALLBACK_LAUNCH_AGENT
  );
}
