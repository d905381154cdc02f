import { placeOfToolCall } from '@/chat-page/channel';
import { post } from '@/chat-page/page/bridge';
import type { Conversation } from '@/chat-page/page/conversation';
import { all, closest } from '@/chat-page/page/dom';
import type { MessageRendering } from '@/chat-page/page/message/rendering';
import {
  hasToolDetails,
  toolGroupItemsHtml,
  toolGroupMoreHtml,
} from '@/chat-page/page/message/toolCalls';

const TOOL_PAGE_SIZE = 20;

export interface DisclosuresConfig {
  container: HTMLElement;
  conversation: Conversation;
  rendering: MessageRendering;
  /** New content has come into the document. */
  filled: () => void;
}

/** Everything that opens: folds and tool groups get their content only then, tools their details. */
export function createDisclosures({
  container,
  conversation,
  rendering,
  filled,
}: DisclosuresConfig) {
  const messagesIn = (ids = '') => ids.split(',').flatMap((id) => conversation.find(id) ?? []);
  const contentOf = (details: Element) =>
    details.querySelector<HTMLElement>(':scope > [data-loaded]');
  const toolsShownBy = (group: Element) => Number(contentOf(group)?.dataset.renderedCount ?? 0);

  function fill(details: HTMLElement, toolLimit = TOOL_PAGE_SIZE): void {
    const content = contentOf(details);
    if (!content || content.dataset.loaded === 'true') return;
    content.dataset.loaded = 'true';
    if (details.matches('.tool-group')) showTools(details, toolLimit);
    else {
      const items = rendering.buildProcessRenderItems(messagesIn(details.dataset.processIds));
      content.innerHTML = items.map((item) => rendering.renderItemHtml(item)).join('');
    }
  }

  /** Adds to the tools that are shown, which stay as they are. */
  function showTools(group: HTMLElement, limit: number): void {
    const content = contentOf(group);
    if (!content) return;
    const messages = messagesIn(group.dataset.toolGroupIds);
    const shown = toolsShownBy(group);
    const count = Math.min(messages.length, limit);
    content.querySelector('.tool-group-more')?.remove();
    content.insertAdjacentHTML(
      'beforeend',
      toolGroupItemsHtml(messages, shown, count - shown) +
        toolGroupMoreHtml(Math.min(TOOL_PAGE_SIZE, messages.length - count)),
    );
    content.dataset.renderedCount = String(count);
  }

  function emptyToolGroup(group: HTMLElement): void {
    const content = contentOf(group);
    if (!content) return;
    content.replaceChildren();
    content.dataset.loaded = 'false';
    delete content.dataset.renderedCount;
  }

  function requestToolDetail({ dataset }: HTMLElement): void {
    const { toolMessageId: messageId, toolName } = dataset;
    const toolIndex = Number.parseInt(dataset.toolIndex ?? '', 10) || 0;
    const calls = conversation.find(messageId)?.toolCalls;
    const call = calls?.[placeOfToolCall(calls, toolIndex)];
    if (!messageId || !call || call.detailStatus === 'loading' || call.detailStatus === 'loaded')
      return;
    if (hasToolDetails(call) && call.result != null) return;
    call.detailStatus = 'loading';
    const name = toolName || call.name;
    post({ type: 'toolDetailRequest', messageId, toolIndex, name, detailRef: call.detailRef });
  }

  container.addEventListener(
    'toggle',
    ({ target }) => {
      if (!(target instanceof HTMLDetailsElement)) return;
      if (target.open) {
        fill(target);
        filled();
      } else if (target.matches('.tool-group')) emptyToolGroup(target);
    },
    true,
  );

  container.addEventListener('click', ({ target }) => {
    const group = closest(target, '.tool-group-more')?.closest<HTMLElement>('.tool-group');
    if (group) showTools(group, toolsShownBy(group) + TOOL_PAGE_SIZE);
    // Only the reader's own opening asks: a redrawn failure would otherwise ask again for ever.
    const opening = closest(target, 'details:not([open]) > summary')?.parentElement;
    if (opening) requestToolDetail(opening);
  });

  return {
    /** Opens in a block that was drawn afresh what the reader had open in those that it replaces. */
    reopen(fresh: HTMLElement, replaced: HTMLElement[]): void {
      if (!fresh.querySelector('details')) return;
      const open = new Map(
        replaced
          .flatMap((block) => all(block, 'details[open]'))
          .map((old) => [old.dataset.detailKey, old]),
      );
      const reopenIn = (root: HTMLElement) => {
        for (const details of all<HTMLDetailsElement>(root, 'details:not([open])')) {
          const old = open.get(details.dataset.detailKey);
          if (!old) continue;
          // A group that showed all its tools goes on showing those that join it.
          const room = old.querySelector('.tool-group-more') ? 0 : TOOL_PAGE_SIZE;
          details.open = true;
          fill(details, toolsShownBy(old) + room);
          reopenIn(details);
        }
      };
      if (open.size > 0) reopenIn(fresh);
    },
  };
}
