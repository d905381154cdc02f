import { trimEndOf } from '@/model/text/trimEndOf';

/**
 * Some messages of a conversation are _control texts_, which only the agent needs: its environment, the
 * project's instructions, or a note that a turn was aborted. They are never shown, not even in a preview.
 */

/**
 * If a text begins with the element `tag`, returns the element's content and the text after it. Otherwise
 * null.
 */
function takeElement(
  text: string,
  tag: string,
  attributes = '',
): [content: string, rest: string] | null {
  const match = new RegExp(`^\\s*<${tag}${attributes}>([\\s\\S]*?)</${tag}>`, 'i').exec(text);
  return match ? [match[1] ?? '', text.slice(match[0].length).trim()] : null;
}

function isWholeElement(text: string, tag: string, attributes?: string): boolean {
  return takeElement(text, tag, attributes)?.[1] === '';
}

function holdsElement(text: string, tag: string): boolean {
  return new RegExp(`<${tag}>[^<]*</${tag}>`, 'i').test(text);
}

export function isSystemEnvironmentContextPayload(text: string | null | undefined): boolean {
  if (!text) return false;
  const [content, rest] = takeElement(text, 'environment_context') ?? [];
  if (content === undefined || rest !== '') return false;
  return (
    holdsElement(content, 'current_date') &&
    holdsElement(content, 'timezone') &&
    (content.includes('<workspace_roots>') ||
      (holdsElement(content, 'cwd') && holdsElement(content, 'shell')))
  );
}

export function isCodexTurnAbortedPayload(text: string | null | undefined): boolean {
  return !!text && isWholeElement(text, 'turn_aborted');
}

export function isCodexProjectInstructionsPayload(text: string | null | undefined): boolean {
  const heading = /^\s*# AGENTS\.md instructions for [^\r\n]*[\r\n]+/.exec(text ?? '');
  if (!text || !heading) return false;
  const rest = takeElement(text.slice(heading[0].length), 'INSTRUCTIONS')?.[1];
  return rest === '' || (rest !== undefined && isWholeElement(rest, 'environment_context'));
}

export function isSystemControlPayload(text: string | null | undefined): boolean {
  if (!text) return false;
  // A list of recommended plugins can stand alone, or before another control text.
  const rest = takeElement(text, 'recommended_plugins')?.[1];
  if (rest !== undefined) {
    return (
      rest === '' ||
      isSystemEnvironmentContextPayload(rest) ||
      isCodexProjectInstructionsPayload(rest)
    );
  }
  return (
    isSystemEnvironmentContextPayload(text) ||
    isCodexTurnAbortedPayload(text) ||
    isWholeElement(text, 'codex_internal_context', '(?:\\s[^>]*)?') ||
    isCodexProjectInstructionsPayload(text)
  );
}

const GIT_DIRECTIVE = /^[ \t]*::git-[a-z-]+\{.*\}[ \t]*$/;

/**
 * Agents end a reply with lines such as `::git-commit{…}`, which only the agent's own desktop app
 * understands. Each of these lines, with the blank lines around it, becomes one empty line.
 */
export function stripGitDirectiveArtifacts(text: string | null | undefined): string {
  if (!text) return '';
  const lines = text.replaceAll('\r\n', '\n').split('\n');
  if (!lines.some((line) => GIT_DIRECTIVE.test(line))) return lines.join('\n');

  const kept: string[] = [];
  /** The number of lines in `kept` that must stay, because the last of them replaces a directive. */
  let fixedCount = 0;
  let afterDirective = false;
  for (const line of lines) {
    const isBlank = line.trim() === '';
    if (GIT_DIRECTIVE.test(line)) {
      while (kept.length > fixedCount && kept.at(-1)?.trim() === '') kept.pop();
      kept.push('');
      fixedCount = kept.length;
      afterDirective = true;
    } else if (!isBlank || !afterDirective) {
      kept.push(line);
      afterDirective = false;
    }
  }
  const last = kept.pop() ?? '';
  const result = [...kept.map((line) => trimEndOf(line, ' \t')), last].join('\n');
  return result.trim() && trimEndOf(result, '\n');
}
