/** The timeouts for testing an agent: its machine starts the agent and waits for a reply. */
export const VALIDATION_WAITS = {
  connectTimeoutMs: 10_000,
  responseTimeoutMs: 70_000,
  repeatable: true,
};
