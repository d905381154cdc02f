/** What agents tell themselves about their surroundings is not for the reader of a tool call. */
const AGENT_CONTEXT =
  /^(?:<(environment_context|turn_aborted)>[\s\S]*<\/\1>$|# AGENTS\.md instructions for .(?:(?!<INSTRUCTIONS>)[\s\S])*<INSTRUCTIONS>[\s\S]*<\/INSTRUCTIONS>)/i;

export const withoutAgentContext = (text: string): string =>
  AGENT_CONTEXT.test(text.trim()) ? '[SYSTEM CONTEXT REDACTED]' : text;

/** A value as JSON to read. Whatever stands under one of the `wholeNames` is shown in full. */
export function jsonWithoutAgentContext(value: unknown, wholeNames: readonly string[]): string {
  const whole = new Set<unknown>();
  function show(this: unknown, name: string, part: unknown): unknown {
    if (whole.has(this) || wholeNames.includes(name)) whole.add(part);
    else if (typeof part === 'string') return withoutAgentContext(part);
    return part;
  }
  return JSON.stringify(value, show, 2);
}
