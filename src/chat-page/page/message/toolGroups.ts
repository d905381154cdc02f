import type { ChatWebViewMessage } from '@/chat-page/channel';
import { toolGroupItemsHtml, toolGroupMoreHtml } from '@/chat-page/page/message/toolCalls';

const TOOL_PAGE_SIZE = 20;

/** The content of a fold or a group. It is empty until the reader opens it. */
export const contentOf = (details: Element) =>
  details.querySelector<HTMLElement>(':scope > [data-loaded]');

/** The ids of the messages in a fold or a group. */
export const idsIn = ({ dataset }: HTMLElement): string[] =>
  (dataset.processIds ?? dataset.toolGroupIds)?.split(',') ?? [];

/** Decides how many tools an opened group shows. Tools that the reader has opened are always shown. */
export function createToolGroups(
  messagesIn: (ids?: string) => ChatWebViewMessage[],
  isOpened: (messageId: string) => boolean,
) {
  /** How many more tools a group shows when it is drawn again, by the id of the last tool it has shown. */
  const lastTools = new Map<string, number>();
  const shownBy = (group: Element) => Number(contentOf(group)?.dataset.renderedCount ?? 0);

  function limitOf(group: HTMLElement): number {
    const limits = idsIn(group).map((id, index) => {
      const more = lastTools.get(id) ?? (isOpened(id) ? 0 : undefined);
      return more === undefined ? 0 : index + 1 + more;
    });
    return Math.max(TOOL_PAGE_SIZE, ...limits);
  }

  /** Adds tools until `limit` of them are shown. Tools that are already shown are not drawn again. */
  function show(group: HTMLElement, limit: number): void {
    const content = contentOf(group);
    if (!content) return;
    const messages = messagesIn(group.dataset.toolGroupIds);
    const shown = shownBy(group);
    const count = Math.min(messages.length, limit);
    content.querySelector('.tool-group-more')?.remove();
    content.insertAdjacentHTML(
      'beforeend',
      toolGroupItemsHtml(messages, shown, count - shown) +
        toolGroupMoreHtml(Math.min(TOOL_PAGE_SIZE, messages.length - count)),
    );
    content.dataset.renderedCount = String(count);
    // If a group shows all its tools, it also shows new ones.
    for (const { id } of messages) lastTools.delete(id);
    const last = messages[count - 1];
    if (last) lastTools.set(last.id, count < messages.length ? 0 : TOOL_PAGE_SIZE);
  }

  /** Empties a group that was closed. When it is opened again, it begins with its first tools. */
  function empty(group: HTMLElement): void {
    const content = contentOf(group);
    if (!content) return;
    content.replaceChildren();
    content.dataset.loaded = 'false';
    delete content.dataset.renderedCount;
    for (const id of idsIn(group)) lastTools.delete(id);
  }

  return {
    fill: (group: HTMLElement): void => show(group, limitOf(group)),
    showMore: (group: HTMLElement): void => show(group, shownBy(group) + TOOL_PAGE_SIZE),
    empty,
  };
}
