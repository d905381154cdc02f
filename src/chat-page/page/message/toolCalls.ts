import type {
  ChatWebViewMessage,
  ChatWebViewToolCall,
  ToolDetailStatus,
} from '@/chat-page/channel';
import { codeHtml, commandHtml } from '@/chat-page/page/invisibleCharacters';
import { recordMetric } from '@/chat-page/page/metrics';
import { type PageTextKey, pageText } from '@/chat-page/page/texts';
import { jsonWithoutAgentContext } from '@/model/message/agentContext';
import { escapeHtml } from '@/model/text/escapeHtml';
import { terminalText } from '@/model/text/terminalText';
import { TOO_DEEP } from '@/model/value/boundedDepth';

/**
 * Arguments with code that is run. They are shown whole, even if they look like the agent's system
 * context.
 */
const RUNS = ['command', 'cmd', 'script', 'code'];

const DETAIL_HINTS: Record<ToolDetailStatus, PageTextKey> = {
  loading: 'toolDetailLoading',
  loaded: 'toolDetailCta',
  offline: 'toolDetailOffline',
  unsupported: 'toolDetailUnsupported',
  unavailable: 'toolDetailUnavailable',
  error: 'toolDetailError',
};

/** Whether the call's input has arrived. If not, it can be requested from the machine. */
export function hasToolDetails({ args, argsSummary, command }: ChatWebViewToolCall): boolean {
  return args != null || argsSummary != null || !!command;
}

export function singleToolHtml({ id, toolCalls }: ChatWebViewMessage): string {
  const call = toolCalls?.[0];
  if (!call) return '';
  return (
    `<details class="tool-disclosure tool-block" data-detail-key="tool:${escapeHtml(id)}" ${callAttributes(id, call)}>` +
    `${summaryHtml(pageText('toolCall'))}<div class="tool-content">${sectionsHtml(call)}</div></details>`
  );
}

/**
 * A closed group has only the ids of its tools. So even hundreds of tools are drawn as quickly as one
 * row.
 */
export function toolGroupHtml(
  messages: readonly ChatWebViewMessage[],
  count = messages.length,
): string {
  const ids = messages.map(({ id }) => id);
  const title = pageText('toolGroupTools', { count });
  return (
    `<details class="tool-disclosure tool-group" data-tool-group-ids="${escapeHtml(ids.join(','))}" data-detail-key="tool-group:${escapeHtml(ids[0])}">` +
    `${summaryHtml(title)}<div class="tool-group-content" data-loaded="false"></div></details>`
  );
}

export function toolGroupItemsHtml(
  messages: readonly ChatWebViewMessage[],
  start = 0,
  limit = messages.length,
): string {
  const range = messages.slice(Math.max(0, start)).slice(0, limit);
  recordMetric('tool_group.items_built', 0, range.length);
  return range.map(toolGroupItemHtml).join('');
}

export function toolGroupMoreHtml(count: number): string {
  if (count <= 0) return '';
  return `<button type="button" class="tool-group-more" data-tool-group-more="true">${escapeHtml(pageText('toolGroupMore', { count }))}</button>`;
}

function toolGroupItemHtml({ id, toolCalls }: ChatWebViewMessage): string {
  const call = toolCalls?.[0];
  if (!call) return '';
  const key = escapeHtml(`tool-item:${id}:${call.toolIndex ?? 0}`);
  return (
    `<details class="tool-group-item" data-detail-key="${key}" ${callAttributes(id, call)}>` +
    `<summary class="tool-group-item-header"><span class="tool-item-label">${escapeHtml(pageText('toolCall'))}</span></summary>` +
    `<div class="tool-group-item-body">${sectionsHtml(call)}</div></details>`
  );
}

function callAttributes(messageId: string, { toolIndex, name }: ChatWebViewToolCall): string {
  return `data-tool-message-id="${escapeHtml(messageId)}" data-tool-index="${escapeHtml(toolIndex ?? 0)}" data-tool-name="${escapeHtml(name)}"`;
}

function summaryHtml(title: string): string {
  return `<summary><span class="tool-summary"><span class="tool-title">${escapeHtml(title)}</span></span></summary>`;
}

function sectionsHtml(call: ChatWebViewToolCall): string {
  const { args, argsSummary, command, result, resultLeftOut, resultOmitted, detailStatus } = call;
  const input = args ?? argsSummary;
  const isInSummary = (argsSummary as { command?: unknown } | undefined)?.command === command;
  let html = '';
  if (command && args == null && !isInSummary) html += sectionHtml('command', commandHtml(command));
  if (input != null) {
    const text = input === TOO_DEEP ? tooDeep() : jsonWithoutAgentContext(input, RUNS);
    html += sectionHtml('arguments', codeHtml(text));
  }
  if (result != null) {
    const text = result === TOO_DEEP ? tooDeep() : terminalText(result);
    html += sectionHtml('result', codeHtml(text), resultLeftOut);
  } else if (resultOmitted) {
    html += `<div class="tool-detail-hint">${escapeHtml(pageText('toolResultOmitted'))}</div>`;
  }
  if (!hasToolDetails(call)) {
    const hint = pageText((detailStatus && DETAIL_HINTS[detailStatus]) || 'toolDetailCta');
    html += `<div class="tool-detail-hint" data-tool-detail-placeholder="true">${escapeHtml(hint)}</div>`;
  }
  return html;
}

const tooDeep = () => pageText('toolTooDeep');

function sectionHtml(label: PageTextKey, code: string, leftOut = 0): string {
  const footer = leftOut
    ? `<div class="tool-code-truncated">${escapeHtml(pageText('toolCodeTruncated', { count: leftOut }))}</div>`
    : '';
  // The HTML parser drops the first line break after <pre>. An extra one is added, so that the code keeps a
  // line break at its beginning.
  return (
    `<div class="tool-section"><div class="tool-label">${escapeHtml(pageText(label))}</div>` +
    `<pre class="tool-code" translate="no">\n${code}</pre>${footer}</div>`
  );
}
