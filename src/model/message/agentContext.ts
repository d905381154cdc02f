/**
 * Matches texts that tell an agent about its environment and the project's instructions. In a tool call, the
 * person sees a placeholder instead of such a text.
 */
const AGENT_CONTEXT =
  /^(?:<(environment_context|turn_aborted)>[\s\S]*<\/\1>$|# AGENTS\.md instructions for .(?:(?!<INSTRUCTIONS>)[\s\S])*<INSTRUCTIONS>[\s\S]*<\/INSTRUCTIONS>)/i;

export const withoutAgentContext = (text: string): string =>
  AGENT_CONTEXT.test(text.trim()) ? '[SYSTEM CONTEXT REDACTED]' : text;

/**
 * Returns a value as readable JSON, without texts that match `AGENT_CONTEXT`. Members that are named in
 * `wholeNames` are shown in full, with everything in them.
 */
export function jsonWithoutAgentContext(value: unknown, wholeNames: readonly string[]): string {
  const whole = new Set<unknown>();
  function show(this: unknown, name: string, part: unknown): unknown {
    if (whole.has(this) || wholeNames.includes(name)) whole.add(part);
    else if (typeof part === 'string') return withoutAgentContext(part);
    return part;
  }
  return JSON.stringify(value, show, 2);
}
