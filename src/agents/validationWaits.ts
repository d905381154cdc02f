/**
 * The timeouts for testing an agent's configuration. This takes long, because the machine starts the agent
 * and waits for its reply.
 */
export const VALIDATION_WAITS = {
  connectTimeoutMs: 10_000,
  responseTimeoutMs: 70_000,
  repeatable: true,
};
