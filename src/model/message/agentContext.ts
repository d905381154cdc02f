/**
 * Texts that an agent gets about its surroundings and the project's instructions. Inside a tool call they
 * are of no use to the person.
 */
const AGENT_CONTEXT =
  /^(?:<(environment_context|turn_aborted)>[\s\S]*<\/\1>$|# AGENTS\.md instructions for .(?:(?!<INSTRUCTIONS>)[\s\S])*<INSTRUCTIONS>[\s\S]*<\/INSTRUCTIONS>)/i;

export const withoutAgentContext = (text: string): string =>
  AGENT_CONTEXT.test(text.trim()) ? '[SYSTEM CONTEXT REDACTED]' : text;

/**
 * A value as readable JSON, without agent context. Members named in `wholeNames` are shown in full, with
 * all that they contain.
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
